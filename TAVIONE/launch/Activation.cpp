/*
 * Turns a gain of focus or an opened panel into one activation, which records the time, tells the
 * other parts, refreshes the tunnel's assignment and may raise the guest prompt. Both routes meet
 * in becameActive(), where lastAt_ holds back those that follow too closely.
 */
#include "TAVIONE/launch/Activation.h"

#include "Platform/defaults/Defaults.h"
#include "Platform/desktop/Desktop.h"
#include "TAVICore/account/CurrentAccount.h"
#include "TAVICore/events/ClientEventQueue.h"
#include "TAVICore/log/AppLogger.h"
#include "TAVIONE/bypass/BypassSettingsManager.h"
#include "TAVIONE/connection/VPNManager.h"
#include "TAVIONE/connection/location/VPNLocationService.h"
#include "TAVIONE/firstrun/GuestLinkPrompt.h"
#include "TAVIONE/shell/AppMessages.h"
#include "TAVIONE/shell/MacWindowManager.h"

static void reportInstallType()
{
    constexpr auto key = "install_type_emitted_v1";
    if (Defaults::standard().get(key, false))
        return;
    // Stored before the event is tracked, so later activations don't report the type again.
    Defaults::standard().set(key, true);
    ClientEventQueue::shared().track(
        {.event = "install_type", .state = CurrentAccount::shared().isSignedIn() ? "returning" : "fresh"});
}

Activation::Activation()
{
    // The first value is skipped because the constructor makes the first activation itself, with
    // or without focus.
    focus_ = Desktop::shared().isActive.observe(
        [this](bool isActive) {
            if (isActive)
                becameActive();
        },
        Published<bool>::SkipFirst);
    connect(&MacWindowManager::shared(), &MacWindowManager::panelOpened, this, &Activation::becameActive);
    becameActive();
}

void Activation::becameActive()
{
    const auto now = Clock::shared().sinceBoot();
    // After an activation at 100 s, one at 120 s is dropped and one at 130 s counts. A dropped one
    // doesn't move lastAt_, so frequent openings can't put off the next refresh for ever.
    if (lastAt_ && now - *lastAt_ < pause)
        return;
    lastAt_ = now;
    AppLogger::app.debug("The application became active");
    Defaults::standard().set("bg_refresh_last_foreground_at", Clock::shared().now());
    Q_EMIT VPNLocationService::shared().changed();
    post(AppDidBecomeActive{});
    refresh();
    reportInstallType();
    GuestLinkPrompt::shared().maybeShow("foreground");
}

void Activation::refresh()
{
    auto &vpn = VPNManager::shared();
    // The exchange returns the old flag, so only the first refresh is a cold start.
    const bool isColdStart = !std::exchange(vpn.didColdStartAssignmentRefresh, true);
    vpn.checkAssignment(isColdStart ? "cold_start" : "foreground", isColdStart);
    tasks_.start(vpn.reportPermissionPoll());
    if (CurrentAccount::shared().isSignedIn())
        BypassSettingsManager::shared().refresh();
}
