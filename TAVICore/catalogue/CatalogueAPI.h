#pragma once

#include "Platform/tasks/Task.h"
#include "TAVICore/catalogue/VPNEndpoint.h"
#include "TAVICore/catalogue/VPNEntries.h"
#include "TAVICore/catalogue/VPNLocation.h"

/// The service's entries, endpoints and locations.
namespace api {

/// These two bring the stored entries up to date.
Task<VPNEntriesUpdate> fetchVPNEntriesUpdates(std::optional<qint64> cur = {});
Task<bool> fetchVPNNetLists();

Task<VPNEndpointsResponse> fetchVPNEndpoints();
Task<VPNLocationsResponse> fetchVPNLocations();
Task<VPNLocationSelectResponse> selectVPNLocation(std::optional<qint64> locationId, std::optional<QString> group);

} // namespace api
