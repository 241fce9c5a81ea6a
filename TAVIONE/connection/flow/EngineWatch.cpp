/*
 * Turns the engine's reports into the manager's status and starts the work that follows a tunnel's
 * rise or end. A report passes from the observer to engineChanged(), which drops held, repeated
 * and premature ones, then sets a status or hands over to engineConnected() or
 * engineDisconnected(). Beside that, a start is watched: one restart after 6 s of silence and a
 * limit of 30 s, both called off by stopWatchingStart() once the tunnel is up or down. Reports of
 * a tunnel that is being switched off are told apart by the wish in DesiredState and the manager's
 * own state.
 */
#include "TAVIONE/connection/flow/EngineWatch.h"

#include "Platform/tasks/Timing.h"
#include "TAVICore/log/AppLogger.h"
#include "TAVICore/tunnel/DesiredState.h"
#include "TAVICore/tunnel/StartMarks.h"
#include "TAVIONE/bypass/BypassSettingsManager.h"
#include "TAVIONE/connection/VPNConnectionClock.h"
#include "TAVIONE/connection/VPNManager.h"
#include "TAVIONE/connection/channel/ServiceChannel.h"
#include "TAVIONE/connection/config/PersonalConfig.h"
#include "TAVIONE/connection/flow/ConnectFlow.h"
#include "TAVIONE/connection/location/UserGeoRefresher.h"
#include "TAVIONE/connection/location/VPNLocationService.h"
#include "TAVIONE/connection/profile/TunnelProfile.h"
#include "TAVIONE/connection/recovery/TunnelRecovery.h"
#include "TAVIONE/connection/reports/ConnectionAnalytics.h"
#include "TAVIONE/connection/reports/DeviceHeartbeat.h"
#include "TAVIONE/connection/traffic/TrafficWatch.h"
#include "TAVIONE/network/EndpointResolver.h"
#include "TAVIONE/network/NetworkPolicyStore.h"

namespace {

constexpr auto coldStartLimit = 6s;
constexpr auto kickPause = 0.4s;
constexpr auto startLimit = 30s;
constexpr auto renameDelay = 2s;

} // namespace

void EngineWatch::observeEngineStatus()
{
    // A tunnel that was found running has been seen by whoever adopted it.
    sawConnecting_ = manager_.status.get() == VPNStatus::connected;
    // For a tunnel found running, "connected" counts as dealt with, and the subscription below
    // skips the value that the service already holds. Otherwise engineConnected() would run again
    // for the same tunnel.
    actedOn_ = sawConnecting_ ? std::optional(TrustZuriruStatus::connected) : std::nullopt;
    reports_ = service_.status.observe(
        [this](TrustZuriruStatus reported) {
            // Noted even while reports are held, so that an end which comes after release() is
            // still taken for the end of this attempt.
            sawConnecting_ |= reported == TrustZuriruStatus::connecting || reported == TrustZuriruStatus::connected;
            // By now the engine may be further, and only that counts; but a start that has failed wants its follow-up.
            const bool isMissedStart = reported == TrustZuriruStatus::connecting
                && service_.status == TrustZuriruStatus::disconnected && manager_.status->isDown();
            engineChanged(isMissedStart ? reported : service_.status.get());
        },
        sawConnecting_ ? service_.status.SkipFirst : service_.status.Everything);
}

// Replays where the engine stands now, not the reports that came in between. A release without a
// hold does nothing.
void EngineWatch::release()
{
    if (std::exchange(isHeld_, false))
        engineChanged(service_.status);
}

void EngineWatch::engineChanged(TrustZuriruStatus state)
{
    // The tunnel refuses a start against the wish: on-demand's knock is no attempt, and changes nothing that is shown.
    if (!isHeld_ && state == TrustZuriruStatus::connecting && DesiredState::get() == false && !isLateNews()) {
        // From here the knock counts as "disconnected". With the manager down, actedOn_ gets the
        // same value, so the exchange below finds no change and stops; with an attempt still
        // shown, the change can go through to engineDisconnected().
        state = TrustZuriruStatus::disconnected;
        if (manager_.status->isDown())
            actedOn_ = state;
    }
    // The order matters: a held or premature report returns before the exchange, so actedOn_
    // doesn't take it in and the same state can still be acted on after release().
    if (isHeld_ || (state == TrustZuriruStatus::disconnected && !sawConnecting_)
        || std::exchange(actedOn_, state) == state)
        return;
    switch (state) {
    case TrustZuriruStatus::connecting:
    case TrustZuriruStatus::reconnecting:
        // Late news is already noted in actedOn_, so the "disconnected" that follows it still
        // counts as a change.
        if (isLateNews())
            return;
        manager_.setStatus(VPNStatus::connecting);
        if (state == TrustZuriruStatus::connecting)
            manager_.profile().renameVPNProfileIfNeeded("connecting");
        return;
    case TrustZuriruStatus::connected:
        if (!isLateNews())
            engineConnected();
        return;
    case TrustZuriruStatus::disconnecting:
        // Why an attempt was given up stays to be read while its tunnel ends.
        if (manager_.status.get() != VPNStatus::error)
            manager_.setStatus(VPNStatus::disconnecting);
        return;
    case TrustZuriruStatus::disconnected:
        engineDisconnected();
        return;
    }
}

/// The tunnel was on its way up when it was told to stop, and nobody has wished for it since.
bool EngineWatch::isLateNews() const
{
    const bool isStopping = manager_.isManualDisconnect && manager_.status.get() == VPNStatus::disconnecting;
    // A wish for the tunnel outweighs both signs of a stop, so a connect asked for during the
    // switching off is shown.
    if (DesiredState::get() == true || !(isStopping || manager_.isSwitchingOff()))
        return false;
    AppLogger::vpn.info("TrustZuriru report ignored — the VPN is being switched off");
    return true;
}

void EngineWatch::engineConnected()
{
    stopWatchingStart();
    manager_.recovery().hold.endPlannedTeardownHold("connected");
    // The flag is cleared as it is read, so a later tunnel is adopted unless a new attempt has set
    // it again.
    if (std::exchange(manager_.flow().isSwitching, false))
        manager_.acceptConnected();
    else
        manager_.adoptConnected();
    ConnectionAnalytics::shared().countConnectionForRating();

    manager_.config().cache.refreshCachedConfigAfterConnect();
    tasks_.start([this]() -> Task<> {
        const bool isApplied = co_await manager_.profile().refreshBypassAppliedFromZuriru();
        BypassSettingsManager::shared().isAppliedInCurrentSession = isApplied;
    });
    tasks_.start(EndpointResolver::shared().refreshDynamicEndpoints());
    tasks_.start(NetworkPolicyStore::shared().refresh());
    if (DeviceHeartbeat::isDue())
        tasks_.start(DeviceHeartbeat::send());
    if (auto &locations = VPNLocationService::shared(); locations.locations().isEmpty())
        tasks_.start(locations.joinOrLoadLocations());
}

void EngineWatch::engineDisconnected()
{
    stopWatchingStart();
    VPNConnectionClock::shared().stopConnectionTimer();
    manager_.traffic().ping.stop();
    UserGeoRefresher::shared().detectIfNeeded();
    // The name is changed only if the tunnel is still down after 2 s, so a quick reconnect isn't
    // renamed in its course.
    rename_ = Clock::shared().after(renameDelay, [this] {
        if (manager_.status.get() == VPNStatus::disconnected)
            manager_.profile().renameVPNProfileIfNeeded("disconnected");
    });

    auto &recovery = manager_.recovery();
    const bool isOurs = manager_.isManualDisconnect;
    // The mark of a planned teardown is read only for an end that isn't ours and outside the
    // bundled account; in the other cases the hold is told false.
    const bool isPlanned =
        !isOurs && !manager_.channel().isOnBundledServiceAccount() && PlannedTeardownHold::readPlannedTeardown(false);
    recovery.hold.beginPlannedTeardownHold(isPlanned);
    if (!isOurs && recovery.drops.wasConnected) {
        AppLogger::vpn.info("TrustZuriru disconnected unexpectedly, attempting reconnect...");
        recovery.drops.handleUnexpectedDisconnect();
    }
}

// Both watches run side by side: the kick doesn't renew the 30 s limit, so a restart after 6 s and
// the pause of 0.4 s has about 23.6 s left.
void EngineWatch::watchStart(int generation, const QString &config)
{
    kick_ = tasks_.start(kick(generation, config));
    limitStart();
}

void EngineWatch::limitStart()
{
    startLimit_ = Clock::shared().after(startLimit, [this] { startTimedOut(); });
}

void EngineWatch::stopWatchingStart()
{
    kick_.cancel();
    startLimit_.stop();
}

Task<> EngineWatch::kick(int generation, QString config)
{
    // Asked after each sleep: a newer attempt or an outcome that has moved the status on means
    // that the kick must leave the engine alone.
    const auto isStarting = [&] {
        return manager_.flow().isUndisturbedSince(generation) && manager_.status.get() == VPNStatus::connecting;
    };
    if (!co_await sleep(coldStartLimit) || !isStarting() || service_.status != TrustZuriruStatus::disconnected)
        co_return;
    AppLogger::vpn.error("connect: NE cold-start no-op (no .connecting in 6s) — kicking stop→start once");
    service_.stop();
    if (!co_await sleep(kickPause) || !isStarting())
        co_return;
    manager_.setDesiredConnected(true, "connect()");
    try {
        co_await service_.start(config, manager_.channel().routes());
    } catch (const TaskCancelled &) {
    } catch (...) {
        // The failure is just logged. The status stays at connecting until the start limit ends
        // the attempt.
        AppLogger::vpn.error("Cold-start kick restart failed: %s", std::current_exception());
    }
}

void EngineWatch::startTimedOut()
{
    if (manager_.status.get() != VPNStatus::connecting)
        return;
    // Time spent waiting for the keychain isn't held against the start: a full 30 s begin again,
    // and the same check follows them.
    if (StartMarks::hasWaitedForKeychain(startLimit))
        return limitStart();
    AppLogger::vpn.error("connect: TrustZuriru timeout — not connected after 30s, triggering reconnect");
    // A tunnel that was up before goes to the recovery; a first start goes back to disconnected.
    if (auto &drops = manager_.recovery().drops; drops.wasConnected)
        drops.abandonTunnel("start_timeout");
    else
        manager_.setStatus(VPNStatus::disconnected);
}
