#include "TAVIONE/connection/config/ConfigCache.h"

#include "Platform/files/Files.h"
#include "TAVICore/account/AccountEpoch.h"
#include "TAVICore/account/SilentSignIn.h"
#include "TAVICore/api/APIError.h"
#include "TAVICore/brand/AppGroup.h"
#include "TAVICore/configurations/SubscriptionStore.h"
#include "TAVICore/connection/VPNConfigAPI.h"
#include "TAVICore/credentials/KeychainHelper.h"
#include "TAVICore/events/AnomalyReporter.h"
#include "TAVICore/log/AppLogger.h"
#include "TAVICore/tunnel/ConfigLink.h"
#include "TAVIONE/connection/VPNManager.h"
#include "TAVIONE/connection/config/PersonalConfig.h"
#include "TAVIONE/connection/location/VPNLocationService.h"
#include "TAVIONE/connection/restricted/ServiceChannelGate.h"

namespace {

std::optional<QString> path()
{
    return AppGroup::file("vpn_cache_trusttunnel.txt");
}

Task<> registerDevice()
{
    // Before the sign-in screen is passed, a guest account would overtake the person's own choice.
    if (!ServiceChannelGate::hasPassedSignInScreen())
        co_return;
    if (const auto user = KeychainHelper::shared().getUserInfo()) {
        AppLogger::vpn.error("[BG-Refresh] No auth token but userId %ld is known — skipping device auth to avoid "
                             "duplicate user. User should re-login.",
                             user->id);
        co_return;
    }
    AppLogger::vpn.info("[BG-Refresh] No auth token, no userId — registering device via VPN tunnel...");
    try {
        co_await signInSilently();
        AppLogger::vpn.info("[BG-Refresh] Device auth successful via VPN tunnel");
    } catch (const std::exception &error) {
        AppLogger::vpn.info("[BG-Refresh] Device auth failed: %s", error.what());
    }
}

} // namespace

std::optional<QString> ConfigCache::read()
{
    const auto content = QString::fromUtf8(Files::read(path().value_or("")).value_or(QByteArray()));
    // A link that was cut short may still read as one, with its user in the host's place.
    const auto link = ConfigLink::parse(content).value_or(ConfigLink());
    return link.user.isEmpty() || link.host.isEmpty() ? std::nullopt : std::optional(content);
}

void ConfigCache::write(const QString &config)
{
    if (const auto file = path(); file && Files::replace(*file, config.toUtf8()))
        AppLogger::vpn.info("[BG-ConfigCache] Updated cached config (%ld chars)", config.size());
}

void ConfigCache::erase()
{
    if (const auto file = path())
        Files::remove(*file);
}

void ConfigCache::remove()
{
    tasks_.endAll();
    erase();
}

void ConfigCache::refreshConfigCacheInBackground(const std::optional<QString> &profileURL)
{
    tasks_.start(profileURL ? SubscriptionStore::shared().refresh(*profileURL) : refresh());
}

Task<> ConfigCache::refresh()
{
    const auto pick = latestPick();
    try {
        const auto served = co_await manager_.config().fetchVPNConfig("cache_refresh");
        if (pick != latestPick())
            co_return;
        // A stored configuration comes before this copy at the next connect, and may still be the old location's.
        if (!storedPersonalConfig())
            VPNLocationService::shared().configsStaleSinceLocationChange = false;
        write(served.config);
    } catch (...) {
        AppLogger::vpn.info("[BG-ConfigCache] Background refresh failed (non-fatal): %s", std::current_exception());
    }
}

void ConfigCache::refreshCachedConfigAfterConnect()
{
    tasks_.start(refreshFromService());
}

Task<> ConfigCache::refreshFromService()
{
    if (!KeychainHelper::shared().getToken()) {
        if (ServiceChannelGate::signedOutDeliberately()) {
            AppLogger::vpn.info("[BG-Refresh] No token, but this person signed out on purpose — not registering");
            AnomalyReporter::report("silent_auth_refused_after_signout", {{"path", "bg_config_refresh"}});
            co_return;
        }
        co_await registerDevice();
    }
    co_await VPNLocationService::shared().tellUntoldPick();
    const auto pick = latestPick();
    try {
        const auto reply = co_await api::fetchVPNConfig();
        if (!reply.subscriptionUrl) {
            AppLogger::vpn.error("[BG-Refresh] No subscriptionUrl in response");
            co_return;
        }
        const auto served = co_await manager_.config().loadConfig(*reply.subscriptionUrl);
        if (pick == latestPick())
            write(served.config);
    } catch (...) {
        AppLogger::vpn.info("[BG-Refresh] Failed: %s", std::current_exception());
    }
}
