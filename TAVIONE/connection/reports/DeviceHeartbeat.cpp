/*
 * Sends the service a snapshot of the device, the app and the tunnel, and keeps the time of the
 * last delivery in the defaults. isDue() reads that time but send() doesn't consult it, so the
 * spacing of heartbeats is up to the caller. A failed send leaves the time as it was.
 */
#include "TAVIONE/connection/reports/DeviceHeartbeat.h"

#include "Platform/defaults/Defaults.h"
#include "Platform/process/Program.h"
#include "TAVICore/account/AccountEpoch.h"
#include "TAVICore/account/DevicesAPI.h"
#include "TAVICore/api/APIError.h"
#include "TAVICore/brand/BrandConfig.h"
#include "TAVICore/credentials/SharedAuthKeychain.h"
#include "TAVICore/log/AppLogger.h"
#include "TAVIONE/connection/VPNManager.h"

static constexpr auto lastHeartbeatKey = "lastHeartbeatAt";
static constexpr auto interval = 900s;

static HeartbeatPayload payload()
{
    const auto &program = Program::shared();
    const auto &defaults = Defaults::standard();
    const bool isConnected = VPNManager::shared().status.get() == VPNStatus::connected;
    // The language is cut at the first hyphen, so "pt-BR" is sent as "pt". The protocol is left
    // empty unless the tunnel is up.
    return {.deviceId = SharedAuthKeychain::getOrCreateDeviceId(),
            .platform = "macos",
            .deviceModel = program.machineModel,
            .osVersion = program.osVersion,
            .appVersion = program.version,
            .osLanguage = program.preferredLanguages.first().section('-', 0, 0),
            .appLanguage = defaults.get<QString>("selectedLanguage", "en"),
            .pushToken = defaults.get<QString>("fcmToken"),
            .vpnStatus = isConnected ? "connected" : "disconnected",
            .vpnProtocol = isConnected ? std::optional(BrandConfig::current().vpnProfileName) : std::nullopt,
            .appId = program.identifier,
            .appstoreCountry = defaults.get<QString>("appstoreCountryCode")};
}

bool DeviceHeartbeat::isDue()
{
    // When there is no age to go by, the full interval stands in for it and a heartbeat is due. An
    // age of 899 s is not yet due, one of 900 s is.
    return Clock::shared().ageOf(Defaults::standard().get<double>(lastHeartbeatKey)).value_or(interval) >= interval;
}

Task<> DeviceHeartbeat::send()
{
    if (!SharedAuthKeychain::getToken())
        co_return;
    const auto heartbeat = payload();
    // Taken before the request, so that a change of account while it is under way is noticed and
    // the delivery isn't recorded for the next account.
    const AccountEpoch asked;
    try {
        co_await api::sendHeartbeat(heartbeat);
        if (asked.isCurrent())
            Defaults::standard().set(lastHeartbeatKey, Clock::shared().now());
        AppLogger::api.info("Heartbeat sent: %s %s", heartbeat.appVersion, *heartbeat.vpnStatus);
    } catch (const APIError &error) {
        AppLogger::api.warning("Heartbeat failed (non-critical): %s", error.what());
    }
}
