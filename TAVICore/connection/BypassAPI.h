#pragma once

#include "Platform/tasks/Task.h"
#include "TAVICore/connection/Bypass.h"

/// What the person lets past the tunnel.
namespace api {

Task<BypassCatalog> getBypassCatalog();
Task<QList<BypassZone>> getBypassZones();
Task<BypassSettings> getBypassSettings();
Task<BypassSettings> updateBypassSettings(BypassSettings settings);
Task<BypassSettingsSaveResult> saveBypassSettings(BypassSettings settings);
/// For somebody who has just signed out, by the token that was theirs.
Task<> saveBypassSettings(BypassSettings settings, QString authToken);
/// By an address or a path on the service's host; nothing when there is no picture.
Task<std::optional<QByteArray>> fetchBypassSiteIcon(QString path);

} // namespace api
