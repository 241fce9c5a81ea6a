/*
 * Wraps the VPN client's calls so that a VPNError is logged and becomes a plain result instead of
 * reaching the caller.
 */
#include "TAVIONE/connection/profile/SystemProfiles.h"

#include "TAVICore/brand/BrandConfig.h"
#include "TAVICore/log/AppLogger.h"

Task<QList<VPNProfile>> loadProfiles(const char *failure)
{
    try {
        co_return co_await VPNClient::shared().loadAll();
    } catch (const VPNError &error) {
        AppLogger::vpn.error("%s: %s", failure, error.what());
        // A failed load looks the same as having no profiles. Callers can loop over the result
        // unchecked, but where the difference matters, systemHasVPNProfiles() tells the two apart.
        co_return QList<VPNProfile>();
    }
}

// The profile comes by value, since the coroutine may still be suspended when the caller's own is
// gone.
Task<bool> saveProfile(VPNProfile profile, const char *failure)
{
    try {
        co_await VPNClient::shared().save(profile);
        co_return true;
    } catch (const VPNError &error) {
        AppLogger::vpn.error("%s: %s", failure, error.what());
        co_return false;
    }
}

Task<> removeProfile(VPNProfile profile)
{
    try {
        co_await VPNClient::shared().remove(profile);
    } catch (const VPNError &error) {
        AppLogger::vpn.error("Could not remove the VPN profile %s: %s", profile.name, error.what());
    }
}

bool isOurs(const VPNProfile &profile)
{
    return profile.provider == BrandConfig::current().zuriruBundleID;
}

bool isConnected(const VPNProfile &profile)
{
    return VPNClient::shared().connection(profile).status == TunnelStatus::connected;
}
