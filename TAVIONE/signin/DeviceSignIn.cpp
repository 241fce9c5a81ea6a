#include "TAVIONE/signin/DeviceSignIn.h"

#include "Platform/defaults/Defaults.h"
#include "Platform/tasks/Timing.h"
#include "Platform/values/Until.h"
#include "Platform/world/World.h"
#include "TAVICore/account/AccountEpoch.h"
#include "TAVICore/account/SilentSignIn.h"
#include "TAVICore/configurations/SubscriptionStore.h"
#include "TAVICore/credentials/AuthIdentityCache.h"
#include "TAVICore/credentials/KeychainHelper.h"
#include "TAVICore/events/ClientEventQueue.h"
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

static Task<bool> trySilently(SilentSignInOptions options = {})
{
    try {
        co_await signInSilently(options);
        co_return true;
    } catch (const std::exception &) {
        AppLogger::auth.error("macOS: Device auth failed: %@", std::current_exception());
        co_return false;
    }
}

static bool panelMaySignIn()
{
    if (ServiceChannelGate::signedOutDeliberately()) {
        AppLogger::app.info("macOS: silent device auth refused — this person signed out on purpose");
        return false;
    }
    if (!ServiceChannelGate::hasPassedSignInScreen()) {
        AppLogger::app.info("macOS: silent device auth refused — this install has not passed the sign-in screen");
        ClientEventQueue::shared().track(
            {.event = "launch_auth", .reason = "no_signin", .state = "refused", .detail = "mac_popover"});
        return false;
    }
    if (DeviceSignIn::knownUserNeedsDoors()) {
        AppLogger::app.info("macOS: known linked user without token — leaving signed out for the doors");
        return false;
    }
    return true;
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
    pausedUntil_ = Clock::shared().uptime() + 60s;
}

bool DeviceSignIn::isPaused() const
{
    return Clock::shared().uptime() < pausedUntil_;
}

bool DeviceSignIn::knownUserNeedsDoors()
{
    return KeychainHelper::shared().getUserInfo()
        && AuthIdentityCache::knowledge() != AuthIdentityCache::IdentityKnowledge::deviceOnly;
}

Task<> DeviceSignIn::bootstrapSignedInSession()
{
    return prepareSession(false);
}

Task<DeviceSignIn::Outcome> DeviceSignIn::silentDeviceSignIn()
{
    const bool isFirstTime = !inFlight_.get() && !KeychainHelper::shared().getUserInfo();
    if (!inFlight_.get() && !hasToken() && (isPaused() || !panelMaySignIn()))
        co_return Outcome::needsSignInWindow;
    if (co_await signInAlone({.platform = "macos_app", .limit = 5s}, [] { return prepareSession(true); }))
        co_return Outcome::signedIn;
    if (!isFirstTime || ServiceChannelGate::signedOutDeliberately())
        co_return Outcome::needsSignInWindow;
    AppLogger::app.error("macOS: Auth failed, no token — triggering recovery via init setup");
    co_return Outcome::needsSetup;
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
            if (co_await trySilently(options))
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
        if (co_await trySilently() || !asked.isCurrent())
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
    if (!hasToken() && !co_await trySilently() && !hasToken()) {
        AppLogger::auth.error("macOS restricted area: auth through VPN also failed");
        controller.authRetryFailed();
        co_return LaunchOutcome::failed;
    }
    AppLogger::auth.info("macOS restricted area: auth successful through VPN tunnel");
    co_await controller.authRetrySucceeded();
    co_return LaunchOutcome::decideAgain;
}
