#include "TAVIONE/connection/recovery/DropRecovery.h"

#include "Platform/tasks/Timing.h"
#include "Platform/values/Until.h"
#include "TAVICore/credentials/SharedAuthKeychain.h"
#include "TAVICore/events/ClientEventQueue.h"
#include "TAVICore/log/AppLogger.h"
#include "TAVICore/tunnel/LivenessGiveUp.h"
#include "TAVICore/tunnel/ReplacementAsk.h"
#include "TAVICore/tunnel/TunnelRecords.h"
#include "TAVIONE/connection/VPNConnectionClock.h"
#include "TAVIONE/connection/VPNManager.h"
#include "TAVIONE/connection/VPNManagerError.h"
#include "TAVIONE/connection/channel/ServiceChannel.h"
#include "TAVIONE/connection/config/PersonalConfig.h"
#include "TAVIONE/connection/entries/EntryChooser.h"
#include "TAVIONE/connection/flow/ConnectFlow.h"
#include "TAVIONE/connection/profile/TunnelProfile.h"
#include "TAVIONE/connection/recovery/TunnelRecovery.h"
#include "TAVIONE/connection/reports/ConnectReporter.h"
#include "TAVIONE/connection/reports/ConnectionAnalytics.h"
#include "TAVIONE/network/EndpointResolver.h"
#include "TAVIONE/network/NetworkInfo.h"

static int maxAttempts()
{
    return ClientPolicy::count("reconnectMaxAttempts");
}

static void logLine(const QString &line)
{
    AppLogger::vpn.info("%s", line);
}

void DropRecovery::stop()
{
    reconnectTask_.cancel();
    wasConnected = isUp_ = hasStood_ = isInProgress_ = isExhausted_ = isLockedOut_ = false;
    // A move that the tunnel had announced is over.
    PlannedTeardown::clear();
}

void DropRecovery::reset()
{
    stop();
    forgetFailures();
}

void DropRecovery::forgetFailures()
{
    attempts_ = shortTunnels_ = 0;
    isAccountAsked_ = false;
    leftWays_.clear();
}

void DropRecovery::tunnelCameUp()
{
    const auto entry = manager_.entries().runningEntryId();
    if (std::exchange(latestEntry_, entry) != entry)
        shortTunnels_ = 0;
    reconnectTask_.cancel();
    isInProgress_ = isExhausted_ = false;
    wasConnected = isUp_ = true;
}

void DropRecovery::tunnelMoves()
{
    wasConnected = true;
    // Attempts that an outage has cost say nothing against the move; tunnels that fell too soon do.
    attempts_ = std::min(attempts_, shortTunnels_);
}

void DropRecovery::tunnelStood()
{
    hasStood_ = true;
    forgetFailures();
}

void DropRecovery::resume(const char *logText)
{
    if (!manager_.status->isDown() || !(isExhausted_ || (wasConnected && !manager_.isManualDisconnect)))
        return;
    if (!NetworkWait::hasNoPath())
        manager_.takeBackFailures();
    bringBack(logText);
}

void DropRecovery::personCameBack()
{
    if (std::exchange(isLockedOut_, false))
        tasks_.start(openKeychain(manager_.flow().connectGeneration()));
    else
        resume("App became active, was connected but now disconnected — auto-reconnecting");
}

Task<> DropRecovery::openKeychain(int generation)
{
    if (co_await SharedAuthKeychain::open(Keychain::Asker::program) != KeychainStatus::Done
        || !manager_.recovery().isStillWanted(generation))
        co_return;
    manager_.takeBackFailures();
    bringBack("The keychain is open — raising the tunnel that had to wait for it");
}

void DropRecovery::networkChanged()
{
    forgetFailures();
    if (isExhausted_)
        resume("Another network — attempting reconnect again");
}

void DropRecovery::bringBack(const char *logText)
{
    logLine(logText);
    reset();
    wasConnected = true;
    manager_.isManualDisconnect = false;
    manager_.setStatus(VPNStatus::disconnected);
    handleUnexpectedDisconnect();
}

void DropRecovery::abandonTunnel(const QString &why)
{
    AppLogger::vpn.error("Recovery: the tunnel is no good (%s) — stopping it", why);
    stopTunnel(why);
    // A move that the tunnel announced is over too.
    PlannedTeardown::clear();
    handleUnexpectedDisconnect();
}

/// Stops the tunnel, or on-demand's next start if there is none.
void DropRecovery::stopTunnel(const QString &why)
{
    if (manager_.status.get() == VPNStatus::connecting)
        manager_.recovery().burst.noteCut(ConnectBurst::Cut::app, why, std::source_location::current());
    // Nobody hears of this tunnel's end.
    manager_.flow().abandonEngine();
    VPNConnectionClock::shared().stopConnectionTimer();
    if (auto *connection = manager_.profile().connection())
        connection->stop();
    manager_.setStatus(VPNStatus::disconnected);
}

void DropRecovery::handleUnexpectedDisconnect()
{
    const bool isPlanned = PlannedTeardownHold::readPlannedTeardown(true);
    auto &recovery = manager_.recovery();
    if (!wasConnected) {
        return;
    } else if (isPlanned) {
        AppLogger::vpn.info("Disconnect is ours — the extension dropped the tunnel for a server-driven move; no "
                            "auto-reconnect burst");
    } else if (manager_.isSwitchedOff()) {
        AppLogger::vpn.info("Unexpected disconnect ignored — the person turned VPN off deliberately (widget or app)");
        manager_.isManualDisconnect = false;
        reset();
        recovery.finishBurst("cancelled", "user");
        manager_.entries().followChosenSource();
    } else if (std::exchange(manager_.isManualDisconnect, false)) {
        reset();
    } else if (manager_.channel().isOnBundledServiceAccount()) {
        AppLogger::vpn.error("The service account's tunnel dropped — it is not reconnected automatically");
        reset();
        recovery.stopBurst("service_channel");
        manager_.setDesiredConnected(false, "handleUnexpectedDisconnect()");
        manager_.profile().onDemand.disableOnDemand(false);
    } else if (manager_.profile().isForeignVPNActive()) {
        AppLogger::vpn.info("The tunnel fell while another VPN is active — displaced, not failed; no recovery");
        recovery.giveUp(
            {.shown = Defeat::otherVPN, .result = "stopped", .reason = "other_vpn", .noticeReason = "displaced"});
    } else if (const auto age = Clock::shared().ageOf(LivenessGiveUp::at()); age && *age < 120s) {
        AppLogger::vpn.error("Zuriru gave up on liveness — not auto-reconnecting; the person decides");
        LivenessGiveUp::forget();
        trackFirstDrop();
        recovery.giveUp({.reason = "liveness_gave_up", .noticeReason = "liveness_gave_up"});
    } else if (!isInProgress_) {
        trackFirstDrop();
        takeNextStep();
    }
}

void DropRecovery::attemptFailed()
{
    // An entry may itself be what kills the extension.
    if (hasLostProcess())
        manager_.entries().repeatStepOnce();
    else if (!isEntryToBlame())
        manager_.entries().repeatStep();
    handleUnexpectedDisconnect();
}

/// Whether the latest attempt tells something of its entry. A dead process doesn't, nor does the first attempt, which
/// may have met a node that restarts, unless it hung.
bool DropRecovery::isEntryToBlame() const
{
    return !hasLostProcess() && (attempts_ > 1 || manager_.recovery().burst.cut);
}

void DropRecovery::trackFirstDrop() const
{
    if (attempts_ == 0)
        ConnectionAnalytics::shared().trackDisconnect("unexpected");
}

void DropRecovery::takeNextStep()
{
    const bool hadStood = std::exchange(hasStood_, false);
    const bool isShort = std::exchange(isUp_, false) && !hadStood;
    if (hadStood && !manager_.autoReconnectEnabled) {
        manager_.recovery().giveUp(
            {.shown = Defeat::lost, .reason = "auto_reconnect_off", .noticeReason = "auto_reconnect_off"});
        return;
    }
    if (NetworkWait::hasNoPath())
        return waitForNetwork("No network available — deferring reconnect until network restores");
    // One that has ended with a process of ours says nothing of its entry.
    if (isShort && !hasLostProcess())
        ++shortTunnels_;
    const auto &entries = manager_.entries();
    const std::pair way(entries.runningEntryId().value_or(0), entries.lastConnectRelay().value_or(VPNRelay()).id);
    if (shortTunnels_ >= 3 && leaveEntry("short_tunnels")) {
        // The next entry gets as many attempts, unless the walk has come round.
        attempts_ = leftWays_.contains(way) ? maxAttempts() : 0;
        leftWays_ << way;
    }
    const bool isLast = attempts_ >= maxAttempts();
    if (isLast && std::exchange(isAccountAsked_, true))
        return giveUpExhausted();
    if (!isLast)
        AppLogger::vpn.info("Unexpected disconnect, attempting reconnect (%ld/%ld)...", ++attempts_, maxAttempts());
    isInProgress_ = true;
    reconnectTask_ = tasks_.start(run(isLast ? askAboutAccount() : attempt()));
}

/// Takes one step, which the next one follows. If it is cancelled or waits for the network, nothing does.
Task<> DropRecovery::run(Task<bool> step)
{
    const bool goesOn = co_await step;
    if (co_await isCancelled())
        co_return;
    isInProgress_ = false;
    if (goesOn)
        handleUnexpectedDisconnect();
}

/// Tries nothing, and lets nothing say "connecting", until the network's return calls resume().
void DropRecovery::waitForNetwork(const char *logText)
{
    logLine(logText);
    manager_.recovery().stopBurst("no_network");
}

/// An attempt ends when the tunnel is down again; one that comes up cancels it. False when there is no network.
Task<bool> DropRecovery::attempt()
{
    if (attempts_ > 1)
        co_await sleep(std::min<Seconds>(0.75s * (1 << attempts_), 15s));
    else if (!co_await look(false))
        co_return false;
    else if (!manager_.entries().trial.isNetworkSilent)
        co_await askReplacement();
    if (co_await isCancelled())
        co_return false;
    if (NetworkWait::hasNoPath()) {
        waitForNetwork("Network still unavailable, deferring reconnect");
        co_return false;
    }
    const bool isTried = isRaisedOnDemand() || (manager_.status->isDown() && co_await connect());
    co_await until(manager_.status, &VPNStatus::isDown);
    co_return !co_await isCancelled() && co_await look(isTried && isEntryToBlame());
}

/// A locked account is told by nobody but the service, which attempts on entries don't ask.
Task<bool> DropRecovery::askAboutAccount()
{
    if (!manager_.entries().trial.isNetworkSilent && !ImportedSource::stored()) {
        try {
            co_await withTimeout(5s, manager_.config().fetchVPNConfig("recovery_exhausted"));
        } catch (...) {
            AppLogger::vpn.info("Asked the service after the last attempt: %s", std::current_exception());
        }
    }
    // On-demand may have begun another start meanwhile.
    co_return co_await until(manager_.status, &VPNStatus::isDown);
}

/// Looks whether the node answers, so that the next attempt leaves one that doesn't. Where the latest attempt has
/// failed although its node answers, and the network was there before it, the entry is to blame, and is left too.
Task<bool> DropRecovery::look(bool hasFailed)
{
    auto &entries = manager_.entries();
    const auto begun = Clock::shared().uptime();
    auto verdict = co_await entries.node.downNodeVerdict();
    // A node that restarts refuses for a moment.
    while (!hasFailed && verdict.kind == RecoveryVerdict::moveTo && Clock::shared().uptime() - begun < 2s
           && co_await sleep(0.5s))
        verdict = co_await entries.node.downNodeVerdict();
    if (co_await isCancelled())
        co_return false;
    const bool wasSilent = std::exchange(entries.trial.isNetworkSilent, verdict.kind == RecoveryVerdict::blocked);
    switch (verdict.kind) {
    case RecoveryVerdict::blocked:
        AppLogger::vpn.error("Recovery: no node answers — blocked, or the router is restarting; trying all the same");
        co_return true;
    case RecoveryVerdict::noNetwork:
        waitForNetwork("Recovery: no network — waiting for it to come back");
        co_return false;
    case RecoveryVerdict::sameNodeAlive:
        if (!hasFailed || wasSilent || !leaveEntry("restart_failed"))
            AppLogger::vpn.info("Recovery: our node answers — transient drop, retrying the same address");
        co_return true;
    case RecoveryVerdict::moveTo:
        shortTunnels_ = 0;
        if ((storedPersonalConfig() || entries.currentEntryPick()) && !manager_.channel().isOnBundledServiceAccount())
            co_await entries.node.handleNodeDeath();
        else
            moveTo(verdict.endpoint);
        co_return true;
    }
}

/// Whether the tunnel has ended with a process of ours, which says nothing of its entry.
bool DropRecovery::hasLostProcess() const
{
    const auto *connection = manager_.profile().connection();
    return connection && connection->lastError() && connection->lastError()->isLostProcess();
}

/// Lets the next attempt take another entry. False when there are none.
bool DropRecovery::leaveEntry(const QString &why)
{
    if (!manager_.entries().recoverFromEntryDown(why))
        return false;
    shortTunnels_ = 0;
    // On-demand would raise the same one again.
    stopTunnel(why);
    return true;
}

void DropRecovery::moveTo(const VPNEndpoint &endpoint)
{
    if (std::exchange(manager_.recovery().burst.didFailoverThisBurst, true))
        return;
    AppLogger::vpn.error("Recovery: node is down — moving to %s", endpoint.domain);
    ConnectReporter::reportFailover("recovery_move", endpoint.domain);
    manager_.entries().node.replaceBy(endpoint);
}

/// False when nothing was started, which says nothing of the entry.
Task<bool> DropRecovery::connect()
{
    manager_.setStatus(VPNStatus::disconnected);
    // Steps that were tried while no node answered don't count as tried.
    if (manager_.entries().trial.isNetworkSilent)
        manager_.entries().dropWalk();
    std::optional<VPNManagerError> own;
    try {
        co_return co_await manager_.flow().connect({.automatic = true});
    } catch (const std::exception &error) {
        AppLogger::vpn.error("Auto-reconnect attempt %ld failed: %s", attempts_, error.what());
        own = errorAs<VPNManagerError>(std::current_exception());
    }
    if (co_await isCancelled())
        co_return false;
    // Another attempt would only ask the person again.
    if (own && own->code == VPNManagerError::permissionDenied)
        manager_.recovery().giveUp(
            {.shown = Defeat::error, .reason = "permission_missing", .errorText = own->errorDescription()});
    else
        manager_.setStatus(VPNStatus::disconnected);
    co_return false;
}

bool DropRecovery::isRaisedOnDemand()
{
    const auto tunnel = manager_.profile().tunnelStatus();
    if (tunnel != TunnelStatus::connecting && tunnel != TunnelStatus::connected)
        return false;
    AppLogger::vpn.info("On-demand already restarted tunnel (NE status: %ld) — skipping app-level reconnect",
                        int(tunnel));
    if (tunnel == TunnelStatus::connected)
        manager_.acceptConnected();
    else
        manager_.setStatus(VPNStatus::connecting);
    return true;
}

Task<> DropRecovery::askReplacement()
{
    const auto &node = manager_.entries().node;
    const VPNEndpoint old{node.lastAppliedZuriruHost().value_or(""), node.lastAppliedZuriruPort().value_or(443)};
    const bool answers = !old.domain.isEmpty() && co_await EndpointResolver::probe(old, 3s);
    if (co_await isCancelled())
        co_return;
    if (answers) {
        AppLogger::vpn.info("Old node %s:%ld still answers — not reporting it unreachable; asking the plain "
                            "assignment instead",
                            old.domain, old.port);
        manager_.config().assignment.checkAssignment("reconnect_node_alive", true);
        co_return;
    }
    if (!ClientPolicy::takeReplacementAsk(logLine)) {
        AppLogger::vpn.info("Replacement not asked — the shared series is exhausted");
        co_return;
    }
    if (co_await requestReplacementNode())
        AppLogger::vpn.info("Replacement node stored after an unexpected disconnect from %s", old.domain);
    else
        AppLogger::vpn.info("No replacement node offered — retrying the same one");
}

void DropRecovery::giveUpExhausted()
{
    AppLogger::vpn.error("Max reconnect attempts (%ld) reached, giving up", maxAttempts());
    auto &recovery = manager_.recovery();
    if (manager_.entries().trial.isNetworkSilent) {
        ConnectReporter::reportFailover("blocked", "recovery");
        recovery.giveUp({.reason = "blocked", .noticeReason = "blocked"});
    } else {
        recovery.giveUp({.reason = "recovery_exhausted", .noticeReason = "reconnect_gave_up"});
    }
    // Neither a look nor another network frees a locked account.
    isExhausted_ = !recovery.burst.accountTrouble;
    auto facts = NetworkInfo::facts();
    facts["attempts"] = maxAttempts();
    ClientEventQueue::shared().track({.event = "bg_reconnect_failed", .context = facts});
}
