#include "TAVIONE/signin/DeviceSignIn.h"

#include "Platform/tasks/Timing.h"
#include "Platform/values/Until.h"
#include "Platform/world/World.h"
#include "TAVICore/account/AccountEpoch.h"
#include "TAVICore/account/CompleteSignIn.h"
#include "TAVICore/account/SilentSignIn.h"
#include "TAVICore/api/APIError.h"
#include "TAVICore/configurations/SubscriptionStore.h"
#include "TAVICore/credentials/KeychainHelper.h"
#include "TAVICore/log/AppLogger.h"
#include "TAVIONE/connection/VPNManager.h"
#include "TAVIONE/connection/config/ProtectedSource.h"
#include "TAVIONE/connection/location/VPNLocationService.h"
#include "TAVIONE/connection/reports/DeviceHeartbeat.h"
#include "TAVIONE/connection/restricted/RestrictedAreaInitController.h"
#include "TAVIONE/connection/restricted/ServiceChannelGate.h"
#include "TAVIONE/notifications/HostedManager.h"
#include "TAVIONE/signin/AuthAdapter.h"

static bool hasToken()
{
    return KeychainHelper::shared().getToken().has_value();
}

/// Whether the keyring or the service has said no. Only the doors help then: they say why, and may have another way in.
static bool isRefusal(const std::exception_ptr &error)
{
    const auto known = errorAs<APIError>(error);
    return known ? known->kind != APIError::NetworkError : errorAs<KeychainRefused>(error).has_value();
}

static Task<> prepareSession(bool isFresh)
{
    ensureProtectedSource();
    co_await upgradeProtectedSubscriptionFromAPI();
    co_await SubscriptionStore::shared().refreshSubscriptionFromServer();
    co_await HostedManager::shared().requestNotificationPermission("gate");
    if (isFresh || DeviceHeartbeat::isDue())
        start(DeviceHeartbeat::send());
}

DeviceSignIn &DeviceSignIn::shared()
{
    return World::shared<DeviceSignIn>();
}

DeviceSignIn::DeviceSignIn()
{
    AuthAdapter::shared();
}

void DeviceSignIn::pause()
{
    pausedUntil_ = Clock::shared().sinceBoot() + 60s;
}

bool DeviceSignIn::isPaused() const
{
    return Clock::shared().sinceBoot() < pausedUntil_;
}

Task<bool> DeviceSignIn::attempt(SilentSignInOptions options)
{
    try {
        co_await signInSilently(options);
        co_return true;
    } catch (const std::exception &) {
        AppLogger::auth.error("macOS: Device auth failed: %@", std::current_exception());
        if (isRefusal(std::current_exception()))
            pause();
        co_return false;
    }
}

Task<> DeviceSignIn::bootstrapSignedInSession()
{
    return prepareSession(false);
}

Task<bool> DeviceSignIn::silentDeviceSignIn()
{
    return signInAlone({.platform = "macos_app", .limit = 5s}, [] { return prepareSession(true); });
}

Task<bool> DeviceSignIn::silentDeviceReauth()
{
    return signInAlone({}, [] { return VPNLocationService::shared().joinOrLoadLocations(); });
}

/// Whether anybody is signed in afterwards, by this sign-in or another.
Task<bool> DeviceSignIn::signInAlone(SilentSignInOptions options, std::function<Task<>()> afterwards)
{
    if (inFlight_.get()) {
        AppLogger::app.info("macOS: device auth already in flight — this door yields");
    } else if (!hasToken()) {
        AppLogger::app.info("macOS: Starting device auth...");
        inFlight_ = true;
        tasks_.start([=, this]() -> Task<> {
            if (co_await attempt(options))
                tasks_.start(afterwards());
            inFlight_ = false;
        });
    }
    co_await until(inFlight_, std::logical_not());
    co_return hasToken();
}

Task<DeviceSignIn::LaunchOutcome> DeviceSignIn::performDeviceAuth()
{
    return tasks_.start([this]() -> Task<LaunchOutcome> {
        const AccountEpoch asked;
        if (co_await attempt({}) || !asked.isCurrent() || isPaused())
            co_return LaunchOutcome::decideAgain;
        AppLogger::auth.info("macOS: Direct auth failed, trying restricted area flow");
        if (inFlight_.get()) {
            AppLogger::auth.info("macOS: another sign-in is running already — showing the doors instead");
            co_return LaunchOutcome::needsDoors;
        }
        inFlight_ = true;
        const auto outcome = co_await tryRestrictedAreaFlow();
        inFlight_ = false;
        co_return outcome;
    });
}

Task<DeviceSignIn::LaunchOutcome> DeviceSignIn::tryRestrictedAreaFlow()
{
    if (!ServiceChannelGate::allows(ServiceChannelGate::Purpose::signIn)) {
        AppLogger::auth.info("macOS: restricted-area fallback refused by the gate");
        co_return LaunchOutcome::needsDoors;
    }
    auto &controller = RestrictedAreaInitController::shared();
    const bool isRaised = co_await controller.runConnect(30, true, {RestrictedRegionReason::authBootstrap});
    if (!isRaised || VPNManager::shared().status.get() != VPNStatus::connected) {
        AppLogger::auth.error("macOS restricted area: service-channel raise failed");
        if (isRaised)
            controller.authRetryFailed();
        co_return LaunchOutcome::failed;
    }
    co_await sleep(2s);
    if (!hasToken() && !co_await attempt({}) && !hasToken()) {
        AppLogger::auth.error("macOS restricted area: auth through VPN also failed");
        controller.authRetryFailed();
        co_return isPaused() ? LaunchOutcome::needsDoors : LaunchOutcome::failed;
    }
    AppLogger::auth.info("macOS restricted area: auth successful through VPN tunnel");
    co_await controller.authRetrySucceeded();
    co_return LaunchOutcome::decideAgain;
}
