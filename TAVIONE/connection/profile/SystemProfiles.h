#pragma once

#include "Platform/vpn/VPNClient.h"

// The profiles that the VPN service keeps. When it fails one of these requests, that is only logged, beginning with the
// text `failure`.

/// Gives no profiles when the request failed.
Task<QList<VPNProfile>> loadProfiles(const char *failure);
/// Gives false when the request failed.
Task<bool> saveProfile(VPNProfile profile, const char *failure);
Task<> removeProfile(VPNProfile profile);

/// Whether the profile is for our extension.
bool isOurs(const VPNProfile &profile);
/// Whether the profile's tunnel is up.
bool isConnected(const VPNProfile &profile);
