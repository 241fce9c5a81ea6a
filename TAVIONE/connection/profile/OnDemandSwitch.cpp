/*
 * Switches on-demand on and off in the VPN profiles, and notes the result for the extension.
 * Changes go through manager_.profile().inTurn() and consist of loading the profiles, editing a
 * copy and saving it; arm() and disarm() note the new state only once the save has succeeded. Both
 * look at the wish and the tunnel's status after the load, since either can change while they
 * wait.
 */
#include "TAVIONE/connection/profile/OnDemandSwitch.h"

#include "Platform/values/Until.h"
#include "TAVICore/events/ClientEventQueue.h"
#include "TAVICore/log/AppLogger.h"
#include "TAVICore/tunnel/DesiredState.h"
#include "TAVICore/tunnel/LivenessGiveUp.h"
#include "TAVICore/tunnel/TunnelRecords.h"
#include "TAVIONE/connection/VPNManager.h"
#include "TAVIONE/connection/channel/ServiceChannel.h"
#include "TAVIONE/connection/profile/SystemProfiles.h"
#include "TAVIONE/connection/profile/TunnelProfile.h"

static void noteOnDemandStateForExtension(bool armed)
{
    OnDemandArmed::note(armed);
    AppLogger::vpn.info("On-demand state noted for the extension: armed=%s", armed);
}

void OnDemandSwitch::armOnDemand()
{
    ReconnectSwitch::note(manager_.autoReconnectEnabled);
    // The disarm is forced because the setting must take effect even on a tunnel that is up and
    // wished for, which disarm(false) would leave armed.
    manager_.profile().inTurn(manager_.autoReconnectEnabled ? arm(true) : disarm(true));
}

Task<> OnDemandSwitch::arm(bool onlyConnected)
{
    for (auto profile : co_await loadProfiles("Failed to load NE managers for on-demand check")) {
        if (!isOurs(profile) || profile.isOnDemandEnabled || (onlyConnected && !isConnected(profile)))
            continue;
        if (manager_.channel().isMarked()) {
            AppLogger::vpn.info(
                "On-demand NOT armed: the service channel is up — it must never be re-raised without the app");
            co_return;
        }
        // The person may have switched off since this was asked for.
        if (DesiredState::get() == false)
            co_return;
        profile.isOnDemandEnabled = true;
        if (co_await saveProfile(profile, "Failed to arm on-demand"))
            noteOnDemandStateForExtension(true);
    }
}

TaskOwner::Started<void> OnDemandSwitch::disableOnDemand(bool force)
{
    return manager_.profile().inTurn(disarm(force));
}

Task<> OnDemandSwitch::disarm(bool force)
{
    for (auto profile : co_await loadProfiles("Failed to load NE managers for on-demand disable")) {
        // Clears the flag in the local copy and skips profiles where it was already off. Unless
        // saveProfile() runs below, the copy is thrown away and the system's profile stays armed.
        if (!std::exchange(profile.isOnDemandEnabled, false))
            continue;
        if (!force && DesiredState::get() == true && isConnected(profile))
            AppLogger::vpn.info("On-demand stays on: the tunnel is alive, and the person wants it");
        else if (co_await saveProfile(profile, "Failed to disable on-demand"))
            noteOnDemandStateForExtension(false);
    }
}

void OnDemandSwitch::syncOnDemandWithExtension()
{
    // An honoured request has started a disarm, which notes the state itself, so there is nothing
    // more to report here.
    if (honorExtensionDisarmRequest())
        return;
    manager_.profile().inTurn(runTask([]() -> Task<> {
        auto profiles = co_await loadProfiles("Cannot read on-demand state for the extension");
        profiles.removeIf(std::not_fn(isOurs));
        // With no profile of ours, which is also how a failed load looks, nothing is noted and the
        // extension keeps the last state it was told.
        if (!profiles.isEmpty())
            noteOnDemandStateForExtension(std::ranges::any_of(profiles, &VPNProfile::isOnDemandEnabled));
    }));
}

bool OnDemandSwitch::honorExtensionDisarmRequest()
{
    const auto askedAt = LivenessGiveUp::disarmAskedAt();
    if (!askedAt)
        return false;
    // Dropped before it is judged, so that a request is acted on at most once and can't disarm a
    // later tunnel.
    LivenessGiveUp::dropDisarmRequest();
    if (manager_.status.get() == VPNStatus::connected) {
        AppLogger::vpn.info("Extension asked to disarm on-demand, but the tunnel is up again — dropping the request");
        return false;
    }
    AppLogger::vpn.info("Extension asked to disarm on-demand %lds ago — doing it now",
                        qint64(Clock::shared().now() - *askedAt));
    ClientEventQueue::shared().track({.event = "ondemand_disarmed", .reason = "ext_gave_up"});
    // Not forced: should the tunnel come up and be wished for before the disarm gets that far,
    // on-demand stays armed.
    disableOnDemand(false);
    return true;
}

void OnDemandSwitch::restoreDesiredStateAfterFailedSwitch()
{
    if (manager_.isSwitchedOff()) {
        AppLogger::vpn.info("Failed switch: the person turned VPN off themselves — leaving it off");
        return;
    }
    AppLogger::vpn.info("Failed location switch — restoring the desire to be connected and re-arming on-demand");
    // The wish has to be back before the arming, because arm() gives up when the person's wish is
    // to be off.
    manager_.setDesiredConnected(true, "restoreDesiredStateAfterFailedSwitch()");
    rearmOnDemandAfterFailedMove();
}

void OnDemandSwitch::rearmOnDemandAfterFailedMove()
{
    tasks_.start([this]() -> Task<> {
        co_await until(manager_.status, [](const VPNStatus &status) { return status != VPNStatus::connecting; });
        // A tunnel that came up needs no arming from here. For one that didn't, arm(true) would
        // skip the profile as not connected, hence arm(false).
        if (manager_.status.get() != VPNStatus::connected && manager_.autoReconnectEnabled)
            manager_.profile().inTurn(arm(false));
    });
}
