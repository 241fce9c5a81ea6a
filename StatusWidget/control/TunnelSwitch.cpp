#include "StatusWidget/control/TunnelSwitch.h"

#include "Platform/desktop/SingleInstance.h"
#include "Platform/log/Logger.h"
#include "Platform/process/Program.h"
#include "Platform/tasks/Timing.h"
#include "Platform/values/Until.h"
#include "Platform/vpn/VPNClient.h"
#include "StatusWidget/timeline/WidgetState.h"
#include "TAVICore/brand/ServiceAccount.h"
#include "TAVICore/credentials/SharedAuthKeychain.h"
#include "TAVICore/tunnel/DesiredState.h"
#include "TAVICore/tunnel/ServiceChannel.h"
#include "TAVICore/tunnel/StartMarks.h"
#include "TAVICore/tunnel/TrustZuriruConfig.h"
#include "TAVICore/tunnel/TunnelConfigFile.h"
#include "TAVICore/tunnel/TunnelRecords.h"
#include "TAVICore/widget/WidgetReloads.h"

namespace {

const Logger logger("toggle-intent");

/// The keychain may have closed itself, and holds an entry's credentials, which the tunnel reads, as well as what takes
/// the service channel's place.
Task<> openKeychain()
{
    const auto config = appGroupZuriruConfig();
    QList<KeychainItem> items;
    if (isServiceAccountConfig(config))
        items << SharedAuthKeychain::personalConfig();
    else if (!TrustZuriruConfig::entryNumber(config))
        co_return;
    co_await Keychain::shared().open(items, Keychain::Asker::person);
}

/// A person's start is for their own configuration, not for the service channel that was up last.
void repointServiceConfigBeforeBringUp()
{
    if (!isServiceAccountConfig(appGroupZuriruConfig()))
        return;
    if (const auto personal = cachedPersonalConfig(); personal && handOverToPersonalConfig(*personal)) {
        logger.error("Widget toggle: persisted config was the SERVICE account — repointed to personal before bringup");
    } else {
        logger.error("Widget toggle: persisted config is the SERVICE account and no personal one is cached — leaving "
                     "it to the extension's cap");
    }
}

void declareWish(bool on)
{
    DesiredState::set(on, "widget");
    DesiredState::setSwitchedOff(!on);
    logger.info(on ? "Widget intent: declared vpnShouldBeConnected = true, cleared user-disabled"
                   : "Widget intent: declared deliberate OFF (desire cleared, user-disabled set)");
}

Task<bool> startTunnel(VPNConnection *tunnel)
{
    try {
        co_await tunnel->start();
        logger.info("Widget intent: startVPNZuriru()");
        co_return true;
    } catch (const VPNError &error) {
        logger.error("Widget intent failed to toggle: %s", error.what());
        // The VPN service may have died with the order taken: what becomes of it will show.
        co_return error.isLostProcess();
    }
}

/// Finds a tunnel that has had an order, also when the VPN service has died a moment ago.
Task<VPNConnection *> connectionAgain()
{
    for (int seconds = 0; seconds < 10; ++seconds) {
        if (auto *tunnel = co_await TunnelSwitch::connection())
            co_return tunnel;
        co_await sleep(1s);
    }
    co_return nullptr;
}

/// Whether a start has failed only because a process died. Where the application runs, it sees to that.
bool isToBeRepeated(const VPNConnection &tunnel)
{
    // A VPN service that has died and come back knows of no error.
    const auto &error = tunnel.lastError();
    return (!error || error->isLostProcess()) && DesiredState::get() == true && !TunnelSwitch::isApplicationRunning();
}

/// Arms on-demand for a tunnel that is up, as the application would, and disarms it after a switch-off. False when a
/// process has died meanwhile, and perhaps the tunnel with it.
Task<bool> updateOnDemand()
{
    const bool isArmed = DesiredState::get() == true && ReconnectSwitch::isOn() && !isServiceChannelUp();
    try {
        for (auto profile : co_await VPNClient::shared().loadAll()) {
            profile.isOnDemandEnabled = isArmed;
            co_await VPNClient::shared().save(profile);
        }
        OnDemandArmed::note(isArmed);
    } catch (const VPNError &error) {
        logger.error("On-demand can't be %s: %s", isArmed ? "armed" : "disarmed", error.what());
        co_return !error.isLostProcess();
    }
    co_return true;
}

Task<TunnelSwitch::Outcome> perform(bool on)
{
    auto *tunnel = co_await TunnelSwitch::connection();
    if (!tunnel) {
        logger.error("No NEZuriruProviderManager configured — widget toggle no-op");
        co_return TunnelSwitch::failed;
    }
    // While the application prepares a start, or the system waits to repeat one, only the wish can stop it.
    const bool isComing = stateOf(VPNWidgetSnapshot::load()) == WidgetState::connecting || DesiredState::get() == true;
    if (on ? isActive(tunnel->status) : !isActive(tunnel->status) && !isComing) {
        logger.info("Widget intent: tunnel already %s — nothing to do", on ? "up" : "down");
        co_return TunnelSwitch::unchanged;
    }
    if (on && !VPNWidgetSnapshot::exists()) {
        logger.error("Widget intent: nobody is signed in");
        co_return TunnelSwitch::failed;
    }

    declareWish(on);
    if (on) {
        co_await openKeychain();
        if (DesiredState::get() != true)
            co_return TunnelSwitch::unchanged;
    }
    repointServiceConfigBeforeBringUp();
    if (on)
        co_return co_await startTunnel(tunnel) ? TunnelSwitch::accepted : TunnelSwitch::failed;
    tunnel->stop();
    logger.info("Widget intent: stopVPNZuriru()");
    // A start shows by the tunnel's own status; a stop also ends what the application has announced.
    saveIfSignedIn({.fetchedAt = Clock::shared().date()});
    co_await updateOnDemand();
    co_return TunnelSwitch::accepted;
}

bool isAtRest(TunnelStatus status)
{
    return status == TunnelStatus::connected || status == TunnelStatus::disconnected || status == TunnelStatus::invalid;
}

/// A start that has to wait for the keychain may take as long as the person does.
Task<> comeToRest(VPNConnection *tunnel)
{
    constexpr auto patience = 60s;
    while (!isAtRest(tunnel->status)) {
        try {
            co_await withTimeout(patience, until(tunnel->status, isAtRest));
        } catch (const TimedOut &) {
            if (!StartMarks::hasWaitedForKeychain(patience))
                throw;
        }
    }
}

} // namespace

bool TunnelSwitch::isApplicationRunning()
{
    return SingleInstance::isRunning(Program::builtIn()["name"].toString());
}

Task<VPNConnection *> TunnelSwitch::find()
{
    const auto profiles = co_await VPNClient::shared().loadAll();
    co_return profiles.isEmpty() ? nullptr : &VPNClient::shared().connection(profiles.first());
}

Task<VPNConnection *> TunnelSwitch::connection()
{
    try {
        co_return co_await find();
    } catch (const VPNError &error) {
        logger.error("The VPN profiles can't be loaded: %s", error.what());
    }
    co_return nullptr;
}

Task<TunnelSwitch::Outcome> TunnelSwitch::set(bool on)
{
    const auto outcome = co_await perform(on);
    reloadAllTimelines();
    co_return outcome;
}

Task<bool> TunnelSwitch::setAndWait(bool on)
{
    co_return co_await set(on) != failed &&co_await reaches(on);
}

Task<bool> TunnelSwitch::reaches(bool on)
{
    bool isRepeated = false;
    try {
        // Asked anew each time: the answer comes after all that the order has set off, and an old tunnel's end is
        // followed by the new one's start at once.
        while (auto *tunnel = co_await connectionAgain()) {
            if (!isAtRest(tunnel->status)) {
                co_await comeToRest(tunnel);
                continue;
            }
            if ((tunnel->status == TunnelStatus::connected) == on) {
                if (!on || co_await updateOnDemand())
                    co_return true;
                co_await sleep(1s);
                continue;
            }
            if (on && !std::exchange(isRepeated, true) && isToBeRepeated(*tunnel)) {
                logger.error("A process has died while the tunnel was rising — starting it once more");
                co_await startTunnel(tunnel);
                continue;
            }
            logger.error("The tunnel is not %s: %s", on ? "up" : "down", tunnel->lastError().value_or(VPNError()).text);
            break;
        }
    } catch (const TimedOut &) {
        logger.error("The tunnel is still on its way");
    }
    co_return false;
}
