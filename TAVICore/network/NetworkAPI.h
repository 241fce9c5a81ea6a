#pragma once

#include "Platform/tasks/Task.h"
#include "TAVICore/network/IPInfo.h"
#include "TAVICore/network/NetworkPolicy.h"

/// What the service says of the network that the device is in.
namespace api {

/// The address from which the service is reached at this moment, as the person and as nobody.
Task<IPInfoResponse> fetchIPInfo();
Task<IPInfoResponse> fetchExitIPInfo();
/// Nothing unless the service is sure of a public IPv4 address.
Task<std::optional<QString>> fetchPublicIPStrict();
Task<NetworkPolicyResponse> fetchNetworkPolicy();
/// The addresses of the service's own VPN servers.
Task<QStringList> fetchVpnInfraIPs();

} // namespace api
