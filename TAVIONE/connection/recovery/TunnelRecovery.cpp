#include "TAVIONE/connection/recovery/TunnelRecovery.h"

#include "Platform/json/Json.h"
#include "Platform/keychain/Keychain.h"
#include "Platform/tasks/Timing.h"
#include "Platform/values/Messages.h"
#include "TAVICore/catalogue/SignedVPNEntries.h"
#include "TAVICore/catalogue/VPNEntries.h"
#include "TAVICore/events/ClientEventQueue.h"
#include "TAVICore/log/AppLogger.h"
#include "TAVICore/network/NetworkMonitor.h"
#include "TAVICore/policy/ClientPolicy.h"
#include "TAVICore/tunnel/ConfigLink.h"
#include "TAVICore/tunnel/DesiredState.h"
#include "TAVICore/tunnel/StartMarks.h"
#include "TAVICore/tunnel/TunnelRecords.h"
#include "TAVICore/tunnel/ZuriruFailRecord.h"
#include "TAVIONE/connection/ConnectFailureText.h"
#include "TAVIONE/connection/VPNManager.h"
#include "TAVIONE/connection/channel/ServiceChannel.h"
#include "TAVIONE/connection/config/PersonalConfig.h"
#include "TAVIONE/connection/entries/EntryChooser.h"
#include "TAVIONE/connection/flow/ConnectFlow.h"
#include "TAVIONE/connection/location/LocationSwitchCoordinator.h"
#include "TAVIONE/connection/location/VPNLocationService.h"
#include "TAVIONE/connection/profile/TunnelProfile.h"
#include "TAVIONE/connection/reports/ConnectReporter.h"
#include "TAVIONE/connection/reports/Facts.h"
#include "TAVIONE/connection/restricted/RestrictedNetworkDetector.h"
#include "TAVIONE/connection/traffic/TrafficWatch.h"
#include "TAVIONE/network/EndpointResolver.h"
#include "TAVIONE/network/NetworkInfo.h"
#include "TAVIONE/notifications/VPNEventNotifier.h"
#include "TAVIONE/shell/MacWindowManager.h"

using Origin = ConnectBurst::Origin;

static void reportStuck(const QString &reason, const QString &stage, const QString &result, const QJsonObject &facts)
{
    ClientEventQueue::shared().track(
        {.event = "connect_stuck", .reason = reason, .state = stage, .result = result, .context = facts});
}

/// Gives what a walk is made of, to tell whether a fetch has changed it.
static QJsonArray storedWays()
{
    const auto block = VPNEntries::shared().current().value_or(VPNEntriesBlock());
    return {toJson(block.entries), toJson(block.relays), toJson(block.credentials)};
}

TunnelRecovery::TunnelRecovery(VPNManager &manager) : network(manager), drops(manager), hold(manager), manager_(manager)
{
    networkRestored_ = NetworkMonitor::shared().isConnected.observe(
        [this](bool isConnected) {
            network.networkChanged();
            if (isConnected && !network.retryNow())
                drops.resume("Network restored — resetting reconnect counter and attempting reconnect");
        },
        Published<bool>::SkipRepeats | Published<bool>::SkipFirst);
}

bool TunnelRecovery::hasTunnelInHand() const
{
    return burst.connectAttemptNumber > 0 || startNote_ || drops.wasConnected || network.isRetryWaiting()
        || manager_.flow().isConnectInFlight();
}

bool TunnelRecovery::isIdle() const
{
    return manager_.status->isDown() && (!hasTunnelInHand() || manager_.isSwitchedOff());
}

/// A tunnel's end tells of the widget's switch-off, but nothing does between two attempts.
void TunnelRecovery::widgetHasSwitched()
{
    if (manager_.isSwitchedOff() && !manager_.isManualDisconnect && hasTunnelInHand())
        manager_.disconnect(true);
}

bool TunnelRecovery::burstMayRetry() const
{
    return burst.burstMayRetry(manager_.entries().entryWalk(), plannedConnectAttempts());
}

int TunnelRecovery::plannedConnectAttempts() const
{
    constexpr qsizetype least = 3, most = 8;
    const auto block = manager_.entries().currentEntriesBlock();
    if (!block)
        return least;
    const auto &locations = VPNLocationService::shared();
    const qsizetype ways =
        VPNEntries::pickExtraCount(*block, locations.explicitSelection(), locations.hasSelectableExplicitChoice())
        + VPNEntries::attemptOrder(*block, {}, {}, false, false).size()
        + VPNEntries::h3AttemptOrder(*block, {}, {}).size() + (SignedVPNEntries::shared().current() ? 1 : 0);
    return int(std::clamp(ways, least, most));
}

// The burst.

void TunnelRecovery::beginBurst()
{
    stopBurst("superseded");
    drops.reset();
    hold.endPlannedTeardownHold("connect");
}

void TunnelRecovery::finishBurst(const QString &result, const std::optional<QString> &reason)
{
    manager_.reporter().finishConnectSeries(result, reason);
    burst.reset();
    startNote_.reset();
    manager_.entries().burstEnded(result == "connected");
}

void TunnelRecovery::endBurst()
{
    if (LocationSwitchCoordinator::shared().movesTunnel()) {
        AppLogger::vpn.info(
            "Burst end during a location switch — the switch owns the outcome, only resetting the burst");
        stopBurst("location_switch");
        tasks_.start(endAfterRefusedSwitch(manager_.flow().connectGeneration()));
        return;
    }
    const auto &walk = manager_.entries().entryWalk();
    if (walk && !NetworkWait::hasNoPath() && !burst.serviceTrouble && !std::exchange(burst.hasRefetchedEntries, true)) {
        manager_.disconnect(false);
        tasks_.start(retryOnFreshEntries(manager_.flow().connectGeneration()));
        return;
    }
    std::optional<QString> reason;
    if (walk) {
        reason = walk->exhausted() ? "walk_exhausted" : "walk_stopped";
        const qsizetype attempts = walk->tried.size() + walk->retried.size();
        AppLogger::vpn.error("Entries walk ended after %ld attempts, %ld left — ending the burst", attempts,
                             walk->remaining());
        ConnectReporter::reportFailover(
            *reason, {}, {{"attempts", attempts}, {"left", walk->remaining()}, {"entriesV", walk->blockV}});
    }
    giveUp({.result = burst.series && burst.series->hasHitCeiling() ? "ceiling" : "failed",
            .reason = reason,
            .noticeReason = NetworkWait::hasNoPath() ? "walk_no_network" : reason.value_or("burst_failed")});
}

/// The switch may yet be refused, and nobody would see to the attempt that is there.
Task<> TunnelRecovery::endAfterRefusedSwitch(int generation)
{
    co_await LocationSwitchCoordinator::shared().moveEnded();
    if (isStillWanted(generation) && !hasTunnelInHand())
        endBurst();
}

/// The stored entries may be so old that none is in use any more, and newer ones come only with a configuration.
Task<> TunnelRecovery::retryOnFreshEntries(int generation)
{
    const auto tried = storedWays();
    try {
        co_await withTimeout(5s, manager_.config().fetchVPNConfig("walk_exhausted"));
    } catch (...) {
        AppLogger::vpn.info("No fresh entries after the walk: %s", std::current_exception());
    }
    if (!isStillWanted(generation) || manager_.status->isActive())
        co_return;
    if (storedWays() == tried)
        co_return endBurst();

    AppLogger::vpn.info("The service has other entries than those that failed — walking them");
    const bool isPressed = burst.isPressed;
    stopBurst("fresh_entries");
    burst.isPressed = isPressed;
    burst.hasRefetchedEntries = true;
    co_await connectAgain();
}

void TunnelRecovery::burstStalled()
{
    AppLogger::vpn.error("Burst stalled at attempt %ld/%ld — nothing left to try, ending it",
                         burst.connectAttemptNumber, plannedConnectAttempts());
    reportStuck("no_reachable_node", "failover_empty", "burst_end", {{"attempt", burst.connectAttemptNumber}});
    endBurst();
}

// Giving up.

void TunnelRecovery::giveUp(Defeat defeat)
{
    const auto &trouble = burst.accountTrouble ? burst.accountTrouble : burst.serviceTrouble;
    if (defeat.shown == Defeat::sheet && trouble) {
        defeat.shown = Defeat::error;
        defeat.errorText = *trouble;
    }
    const bool isPressed = burst.isPressed, isForChannel = burst.isForChannel;
    // The burst ends first, or the attempt that is cut below would be followed up.
    finishBurst(defeat.result, defeat.reason);
    drops.reset();
    // A VPN service that didn't name its profiles may still raise the tunnel on demand.
    if (defeat.reason != "no_profile")
        manager_.disconnect(false);
    if (defeat.shown == Defeat::error) {
        manager_.setStatus({VPNStatus::error, defeat.errorText});
    } else {
        manager_.setStatus(VPNStatus::disconnected);
        manager_.connectGaveUp = defeat.shown != Defeat::otherVPN && defeat.shown != Defeat::lost;
    }
    manager_.systemBlipHold = false;

    const bool isUnexplained = defeat.shown == Defeat::sheet || defeat.shown == Defeat::lost;
    if (isUnexplained && !manager_.flow().otherVPNs.isEmpty() && NetworkInfo::isOtherVPNInTheWay()) {
        AppLogger::vpn.error("Another VPN kept the slot — our attempt failed (%s)", defeat.noticeReason);
        defeat = {.shown = Defeat::otherVPN, .noticeReason = "kept_slot"};
    }
    manager_.entries().followChosenSource();
    // The caller that waits for the service channel tells what its absence means, but knows of no other VPN.
    if (!isForChannel || defeat.shown == Defeat::otherVPN)
        tell(defeat);
    if (!isForChannel)
        notify(defeat, isPressed);
}

void TunnelRecovery::notify(const Defeat &defeat, bool isPressed)
{
    if (!isPressed && ClientPolicy::count("showBackgroundReconnectFailed") != 1)
        AppLogger::vpn.info("Background-reconnect notice suppressed by policy (showBackgroundReconnectFailed = 0)");
    else if (defeat.shown == Defeat::restrictedNetwork)
        VPNEventNotifier::notifyRestrictedNetwork();
    else if (defeat.shown == Defeat::lost)
        VPNEventNotifier::notifyConnectionLost();
    else if (!isPressed || !MacWindowManager::shared().isConnectionWatched())
        VPNEventNotifier::notifyBackgroundReconnectFailed();
}

void TunnelRecovery::tell(const Defeat &defeat)
{
    if (defeat.shown == Defeat::restrictedNetwork) {
        RestrictedNetworkDetector::shared().restrictedDetected = true;
    } else if (defeat.shown == Defeat::otherVPN) {
        manager_.foreignVPNNoticeToken = manager_.foreignVPNNoticeToken + 1;
        manager_.reporter().reportConnectNotice("other_vpn", defeat.noticeReason);
    } else if (defeat.shown == Defeat::lost) {
        manager_.reporter().reportConnectNotice("no_connection", defeat.noticeReason);
        post(ConnectionLost{});
    } else if (defeat.shown == Defeat::sheet && !manager_.showPersonalConfigSheet) {
        // The sheet about a missing configuration would tell the same, and why.
        if (!manager_.showConnectFailedSheet)
            manager_.reporter().reportConnectNotice("no_connection", defeat.noticeReason);
        manager_.showConnectFailedSheet = true;
    }
}

// An attempt that begins.

void TunnelRecovery::ownAttemptBegan(const ConnectRequest &request)
{
    if (!request.isFollowUp)
        burst.isForChannel = request.serviceChannelAuthorized;
    if (!burst.isForChannel)
        noteStart();
    attemptBegan(request.isPress() ? Origin::press : request.isFollowUp ? Origin::followUp : Origin::automatic);
    if (request.isUnseen)
        burst.isPressed = false;
}

void TunnelRecovery::othersAttemptBegan(bool fromConnected)
{
    // The widget has switched on since our last disconnect: its attempt is followed up like any other.
    if (DesiredState::get() == true)
        manager_.isManualDisconnect = false;
    burst.isForChannel = false;
    burst.serviceTrouble.reset();
    attemptBegan(fromConnected ? Origin::engine : Origin::outside);
}

void TunnelRecovery::attemptBegan(Origin origin)
{
    hold.endPlannedTeardownHold("connect");
    manager_.reporter().beginConnectSeries();
    burst.beginAttempt(origin);
    manager_.traffic().lastTrafficCheckFields = {};
    handleConnectStuck();
}

/// Whether others began the attempt while the wish was off. The tunnel refuses such a start, and nothing follows.
bool TunnelRecovery::isStartedAgainstWish() const
{
    return burst.origin == Origin::outside && DesiredState::get() == false;
}

void TunnelRecovery::connectUnlessUp()
{
    tasks_.start([this, generation = manager_.flow().connectGeneration()]() -> Task<> {
        co_await manager_.profile().waitForVPNManagerReady();
        if (!manager_.status->isActive() && manager_.flow().isUndisturbedSince(generation))
            drops.bringBack("The tunnel that was on its way is not there — raising it");
    });
}

void TunnelRecovery::resumeInterruptedStart()
{
    if (!StartNote::takeLeftover() || manager_.isSwitchedOff())
        return;
    AppLogger::vpn.error("The last run ended while it was raising the tunnel — going on with that");
    manager_.setDesiredConnected(true, "resumeInterruptedStart()");
    // Only that run knew whether the stored configurations are those of the chosen location.
    VPNLocationService::shared().configsStaleSinceLocationChange = true;
    connectUnlessUp();
}

// An attempt that hangs.

void TunnelRecovery::handleConnectStuck()
{
    const Seconds limit = manager_.entries().entryWalk() ? 10s : 45s;
    stuckWatch_ = Clock::shared().after(limit, [this, limit] {
        const bool waitsForKeychain = StartMarks::hasWaitedForKeychain(limit);
        if (waitsForKeychain && burst.series)
            burst.series->lockedOut += limit;
        // What a connect does before it starts the tunnel has limits of its own, and so has the old tunnel's end.
        if (waitsForKeychain || manager_.flow().isConnectInFlight() || manager_.profile().isAskingPerson()
            || manager_.profile().tunnelStatus() == TunnelStatus::disconnecting)
            handleConnectStuck();
        else if (manager_.status.get() == VPNStatus::connecting)
            decideStuck(limit);
    });
}

void TunnelRecovery::cutForNoPath()
{
    if (drops.wasConnected)
        return drops.abandonTunnel("no_path");
    hold.endPlannedTeardownHold("no_path");
    // A burst that was stopped to wait for the network may have left its attempt running.
    burst.connectAttemptNumber = std::max(burst.connectAttemptNumber, 1);
    manager_.disconnect(false, "no_path");
    tasks_.start([this, generation = manager_.flow().connectGeneration()]() -> Task<> {
        if (!isStillWanted(generation))
            co_return;
        // The cut was a disconnect, but no end of the wish.
        manager_.isManualDisconnect = false;
        co_await followUp(generation, true);
    });
}

void TunnelRecovery::decideStuck(Seconds waited)
{
    if (isStartedAgainstWish()) {
        stopBurst("not_wished");
        return manager_.disconnect(false);
    }
    if (network.deviceOffline())
        return cutForNoPath();
    auto &entries = manager_.entries();
    const auto record = burst.failRecord().value_or(ZuriruFailRecord{"none_recorded", "none_recorded"});
    QJsonObject facts{{"elapsedSec", waited.count()}, {"attempt", burst.connectAttemptNumber}};
    if (drops.wasConnected) {
        reportStuck(record.reason, record.stage, "rebuilt", facts);
        return drops.abandonTunnel("stuck_connecting");
    }
    const bool sameStep = !(burst.series && burst.series->hasHitCeiling()) && entries.retryStalled();

    if (!sameStep && !burstMayRetry()) {
        AppLogger::vpn.error("Connect stuck on the last attempt — ending the burst (stage: %s)", record.stage);
        reportStuck(record.reason, record.stage, "burst_end", facts);
        if (const auto id = entries.lastConnectEntryId(); id && entries.entryWalk())
            VPNEntries::shared().markFailed(*id, network.currentNetworkKind());
        endBurst();
        return;
    }
    AppLogger::vpn.error("Connect stuck for %lds on attempt %ld/%ld — %s (stage: %s)", qint64(waited.count()),
                         burst.connectAttemptNumber, plannedConnectAttempts(),
                         sameStep ? "retrying the same direct step" : "rebuilding", record.stage);
    if (sameStep)
        facts["retry"] = "same_direct";
    reportStuck(record.reason, record.stage, "rebuilt", facts);
    if (!sameStep)
        entries.recoverFromEntryDown("stuck_connecting");
    manager_.disconnect(false, "stuck_connecting");
    tasks_.start(rebuild(manager_.flow().connectGeneration()));
}

Task<> TunnelRecovery::rebuild(int generation)
{
    co_await sleep(2s);
    if (!isStillWanted(generation) || manager_.status.get() == VPNStatus::connected)
        co_return;
    manager_.isManualDisconnect = false;
    // A disconnect in between has ended the wish on purpose.
    if (!co_await connectAgain() && !manager_.isManualDisconnect)
        manager_.profile().onDemand.restoreDesiredStateAfterFailedSwitch();
}

// An attempt that has failed.

void TunnelRecovery::attemptFailed(const QString &endedAs)
{
    const bool isTunnelsEnd = !burst.cut && !manager_.flow().isConnectInFlight();
    if (!burst.cut && manager_.isSwitchedOff()) {
        burst.cut = {ConnectBurst::Cut::user};
        finishBurst("cancelled", "user");
    } else if (isTunnelsEnd && isStartedAgainstWish()) {
        return stopBurst("not_wished");
    } else if (isTunnelsEnd && burst.origin == Origin::engine) {
        // That is a drop, and no failed attempt.
        return;
    }
    manager_.reporter().reportConnectFailed(endedAs);
    // Whoever cuts an attempt knows whether its entry is to blame, and sees to what follows.
    if (burst.connectAttemptNumber == 0 || endsForGood(isTunnelsEnd) || burst.cut)
        return;
    if (drops.wasConnected)
        return drops.attemptFailed();

    // A connect that threw has not tried its entry.
    const bool isOffline = NetworkWait::hasNoPath();
    if (isTunnelsEnd && !isOffline && !manager_.entries().trial.isNetworkSilent)
        manager_.entries().startFailed();
    // A switch of the location sees to its own connect, but never hears of a tunnel's end.
    if (!isTunnelsEnd && !isOffline && LocationSwitchCoordinator::shared().movesTunnel())
        stopBurst("location_switch");
    else if (isOffline || burstMayRetry())
        tasks_.start(followUp(manager_.flow().connectGeneration(), isOffline));
    else
        endBurst();
}

/// Ends the burst after a failure that no further attempt can mend, and leaves its reason to be seen.
bool TunnelRecovery::endsForGood(bool isTunnelsEnd)
{
    const auto *connection = manager_.profile().connection();
    const auto error = isTunnelsEnd && connection ? connection->lastError() : std::nullopt;
    const bool isLocked = error && isKeychainLocked(*error);
    const bool isFinal = isLocked || (error && error->isFinal);
    const auto why = burst.cut ? burst.cut->why : std::nullopt;
    if (!isFinal && why != "permission_missing" && why != "device_limit")
        return false;
    // Whoever has pressed was asked to open it, and it is final where they have said no to the tunnel. After a no to us
    // the person's return would change nothing.
    const bool mayAsk = isLocked && !error->isFinal && !burst.isPressed && !Keychain::shared().hasDeclined();
    giveUp({.shown = Defeat::error,
            .reason = isFinal ? "start_refused" : *why,
            .errorText = isFinal ? connectFailureText(std::make_exception_ptr(*error)) : manager_.status->message});
    if (mayAsk)
        drops.waitForKeychain();
    return true;
}

bool TunnelRecovery::isStillWanted(int generation)
{
    if (manager_.flow().connectGeneration() != generation)
        return false;
    if (manager_.isSwitchedOff())
        finishBurst("cancelled", "user");
    return !manager_.isSwitchedOff();
}

bool TunnelRecovery::mayFollowUp(int generation)
{
    return isStillWanted(generation) && !manager_.isManualDisconnect && !manager_.status->isActive()
        && burst.connectAttemptNumber > 0;
}

Task<> TunnelRecovery::followUp(int generation, bool wasOffline)
{
    if (!isStillWanted(generation) || manager_.isManualDisconnect)
        co_return;
    // Who raises the service channel sees to what follows, unless it is all there is, as for a first sign-in.
    if (burst.isForChannel && (manager_.channel().personalConfig() || ImportedSource::stored()))
        co_return stopBurst("service_channel");
    if (wasOffline) {
        // Where the system only believes that there is no network, nothing waits and a step would repeat for ever.
        if (network.deviceOffline())
            manager_.entries().repeatStep();
        else
            manager_.entries().repeatStepOnce();
        if (!co_await network.walkWaitForNetwork("pathless_cut"))
            co_return;
    }
    // Without a walk there are too few attempts to lose them while the uplink is missing.
    if (!manager_.entries().entryWalk() && !burst.isForChannel)
        co_await network.prepareNextAttempt(network.waitForUplink(), generation);
    if (!mayFollowUp(generation))
        co_return;

    const bool didFailover = burst.didFailoverThisBurst;
    if (!burstMayRetry()) {
        endBurst();
    } else if (!co_await handleConnectFailure(generation) && mayFollowUp(generation)) {
        if (didFailover && burstMayRetry())
            co_await connectAgain();
        else
            burstStalled();
    }
}

/// Tries another way. False when there is none; a retry that fails gets a follow-up of its own.
Task<bool> TunnelRecovery::handleConnectFailure(int generation)
{
    const bool didFailover = std::exchange(burst.didFailoverThisBurst, true);
    const auto &entries = manager_.entries();
    // The first connect of all has had no entry, but its fetch has brought them.
    if (entries.currentEntriesBlock() && (entries.lastConnectEntryId() || entries.currentEntryPick()))
        co_await retryOnNextEntry(generation);
    else if (ImportedSource::stored())
        co_await connectAgain();
    else if (didFailover)
        co_return false;
    else if (storedPersonalConfig() && !manager_.channel().isOnBundledServiceAccount())
        co_await retryWithFreshConfig(generation);
    else
        co_await retryOnReachableNode(generation);
    co_return true;
}

Task<> TunnelRecovery::retryOnNextEntry(int generation)
{
    constexpr qint64 firstReserveId = 1'000'000;
    const auto failed = manager_.entries().lastConnectEntryId();
    const auto waited = co_await network.walkWaitForNetwork("entries_failover");
    if (!waited || !mayFollowUp(generation))
        co_return;
    co_await connectAgain();
    const auto next = manager_.entries().lastConnectEntryId();
    const QString kind = next >= firstReserveId ? "entry_reserve" : "entry_next";
    ConnectReporter::reportFailover(
        next ? kind : "none", next ? QString::number(*next) : "none",
        {{"entryFailed", toJson(failed)}, {"attempt", burst.connectAttemptNumber}, {"netWaitMs", wholeMs(*waited)}});
}

Task<> TunnelRecovery::retryWithFreshConfig(int generation)
{
    AppLogger::vpn.info("Connect failed — asking the server for a fresh config instead of overriding the host");
    co_await network.prepareNextAttempt(refetchConfig(), generation);
    if (!mayFollowUp(generation))
        co_return;
    const auto host = configHost(storedPersonalConfig().value_or(""));
    const bool hasMoved = host && host != manager_.entries().node.lastAppliedZuriruHost();
    ConnectReporter::reportFailover(hasMoved ? "server_moved" : "server_same", host.value_or("unknown"));
    co_await connectAgain();
}

Task<> TunnelRecovery::refetchConfig()
{
    try {
        // Where the service is blocked, the next attempt doesn't wait for that to show.
        const auto served = co_await withTimeout(15s, manager_.config().fetchConfigWithRetries(1, "failover"));
        storePersonalConfig(served.config);
    } catch (const std::exception &) {
        // The stored configuration gets another try.
    }
}

Task<> TunnelRecovery::retryOnReachableNode(int generation)
{
    AppLogger::vpn.info("Connect failed — probing for a reachable node (bootstrap path: no personal config)");
    const auto endpoint = co_await EndpointResolver::shared().resolve();
    if (!mayFollowUp(generation))
        co_return;
    if (endpoint) {
        manager_.entries().node.replaceBy(*endpoint);
        ConnectReporter::reportFailover("found", endpoint->domain);
    } else {
        // The service may still name one, or the way over a relay.
        AppLogger::vpn.error("No reachable node found — every candidate is blocked or down");
        ConnectReporter::reportFailover("none", {});
    }
    co_await connectAgain();
}

Task<bool> TunnelRecovery::connectAgain()
{
    const int attempt = burst.connectAttemptNumber;
    const bool started =
        co_await tryConnect({.automatic = manager_.flow().connectTriggerHint == "auto", .isFollowUp = true});
    // A connect that was turned away before it became an attempt has no follow-up that would end the burst.
    if (!started && burst.connectAttemptNumber == attempt && manager_.status->isDown()
        && !manager_.flow().isConnectInFlight())
        stopBurst("retry_refused");
    co_return started;
}

Task<bool> TunnelRecovery::tryConnect(ConnectRequest request)
{
    try {
        co_return co_await manager_.flow().connect(request);
    } catch (const std::exception &error) {
        AppLogger::vpn.error("Retry failed: %s", error.what());
        co_return false;
    }
}
