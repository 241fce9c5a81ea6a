#include "TAVIONE/connection/recovery/DropRecovery.h"

#include "Platform/tasks/Timing.h"
#include "Platform/values/Until.h"
#include "TAVICore/events/ClientEventQueue.h"
#include "TAVICore/log/AppLogger.h"
#include "TAVICore/tunnel/LivenessGiveUp.h"
#include "TAVICore/tunnel/ReplacementAsk.h"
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

void DropRecovery::reset()
{
    reconnectTask_.cancel();
    wasConnected = isInProgress_ = hasDiagnosed_ = didAskReplacement_ = isTunnelSilent_ = hasHung_ = isExhausted_ =
        false;
    attempts_ = 0;
}

void DropRecovery::tunnelCameUp()
{
    reconnectTask_.cancel();
    isInProgress_ = hasDiagnosed_ = isTunnelSilent_ = hasHung_ = isExhausted_ = false;
    wasConnected = true;
}

void DropRecovery::tunnelStood()
{
    reset();
    wasConnected = true;
}

void DropRecovery::resume(const char *logText)
{
    if (!manager_.status->isDown() || !(isExhausted_ || (wasConnected && !manager_.isManualDisconnect)))
        return;
    logLine(logText);
    reset();
    wasConnected = true;
    manager_.isManualDisconnect = false;
    manager_.setStatus(VPNStatus::disconnected);
    handleUnexpectedDisconnect();
}

void DropRecovery::attemptHung()
{
    AppLogger::vpn.error("Recovery: the tunnel hangs on its way back — stopping it");
    trackFirstDrop();
    hasHung_ = true;
    hasDiagnosed_ = false;
    manager_.recovery().burst.noteCut(ConnectBurst::Cut::app, "stuck_connecting", std::source_location::current());
    manager_.flow().abandonEngine();
    manager_.profile().stopTunnel();
    manager_.setStatus(VPNStatus::disconnected);
    // A move that the tunnel announced is over too.
    PlannedTeardownHold::readPlannedTeardown(true);
    handleUnexpectedDisconnect();
}

void DropRecovery::handleUnexpectedDisconnect()
{
    const bool isPlanned = PlannedTeardownHold::readPlannedTeardown(true);
    if (manager_.config().assignment.isApplyingRemoteChange()) {
        AppLogger::vpn.info("Disconnect is ours — a server-driven move is in flight; no auto-reconnect burst");
    } else if (isPlanned) {
        AppLogger::vpn.info("Disconnect is ours — the extension dropped the tunnel for a server-driven move; no "
                            "auto-reconnect burst");
    } else if (manager_.profile().isForeignVPNActive()) {
        AppLogger::vpn.info("The tunnel fell while another VPN is active — displaced, not failed; no recovery");
        handleDisplacedByOtherVPN();
    } else {
        continueUnexpectedDisconnect();
    }
}

void DropRecovery::handleDisplacedByOtherVPN()
{
    manager_.isManualDisconnect = true;
    reset();
    manager_.recovery().stopBurst("other_vpn");
    manager_.setDesiredConnected(false, "handleDisplacedByOtherVPN()");
    manager_.profile().onDemand.disableOnDemand(false);
    manager_.flow().abandonEngine();
    manager_.profile().stopTunnel();
    manager_.setStatus(VPNStatus::disconnected);
    manager_.systemBlipHold = false;
    manager_.channel().forget();
    VPNConnectionClock::shared().stopConnectionTimer();
}

void DropRecovery::continueUnexpectedDisconnect()
{
    if (manager_.isSwitchedOff()) {
        AppLogger::vpn.info("Unexpected disconnect ignored — the person turned VPN off deliberately (widget or app)");
        manager_.isManualDisconnect = false;
        reset();
        manager_.recovery().finishBurst("cancelled", "user");
    } else if (std::exchange(manager_.isManualDisconnect, false)) {
        reset();
    } else if (manager_.channel().isOnBundledServiceAccount()) {
        AppLogger::vpn.error("The service account's tunnel dropped — it is not reconnected automatically");
        reset();
        manager_.setDesiredConnected(false, "continueUnexpectedDisconnect()");
        manager_.profile().onDemand.disableOnDemand(false);
        // A channel that only fell silent would run on without its marks, and later pass for the person's own tunnel.
        manager_.profile().stopTunnel();
    } else if (const auto age = Clock::shared().ageOf(LivenessGiveUp::at()); age && *age < 120s) {
        AppLogger::vpn.error("Zuriru gave up on liveness — not auto-reconnecting; the person decides");
        LivenessGiveUp::forget();
        trackFirstDrop();
        manager_.recovery().giveUp({.reason = "liveness_gave_up", .noticeReason = "liveness_gave_up"});
    } else if (wasConnected && !isInProgress_) {
        isTunnelSilent_ = manager_.profile().tunnelStatus() == TunnelStatus::connected;
        trackFirstDrop();
        takeNextStep();
    }
}

void DropRecovery::trackFirstDrop() const
{
    if (wasConnected && attempts_ == 0 && !hasDiagnosed_ && !hasHung_)
        ConnectionAnalytics::shared().trackDisconnect("unexpected");
}

void DropRecovery::takeNextStep()
{
    if (attempts_ >= maxAttempts()) {
        giveUpExhausted();
    } else if (!manager_.autoReconnectEnabled) {
        manager_.recovery().stopBurst("auto_reconnect_off");
    } else if (NetworkWait::hasNoPath()) {
        waitForNetwork("No network available — deferring reconnect until network restores");
    } else if (std::exchange(hasDiagnosed_, true)) {
        AppLogger::vpn.info("Unexpected disconnect, attempting reconnect (%ld/%ld)...", ++attempts_, maxAttempts());
        run(attempt());
    } else {
        run(diagnose());
    }
}

/// Starts a step of the recovery. If it answers true, the next one follows; if it is cancelled, nothing does.
void DropRecovery::run(Task<bool> step)
{
    isInProgress_ = true;
    reconnectTask_ = tasks_.start([this, step]() -> Task<> {
        const bool goesOn = !co_await isCancelled() && co_await step;
        if (co_await isCancelled())
            co_return;
        isInProgress_ = false;
        if (goesOn)
            handleUnexpectedDisconnect();
    });
}

/// Tries nothing, and lets nothing say "connecting", until the network's return calls resume().
void DropRecovery::waitForNetwork(const char *logText)
{
    logLine(logText);
    manager_.recovery().stopBurst("no_network");
}

Task<bool> DropRecovery::diagnose()
{
    auto &entries = manager_.entries();
    const auto verdict = co_await entries.node.downNodeVerdict();
    if (co_await isCancelled())
        co_return false;
    entries.trial.isNetworkSilent = verdict.kind == RecoveryVerdict::blocked;
    switch (verdict.kind) {
    case RecoveryVerdict::blocked:
        AppLogger::vpn.error("Recovery: no node answers — blocked, or the router is restarting; trying all the same");
        co_return true;
    case RecoveryVerdict::noNetwork:
        hasDiagnosed_ = false;
        waitForNetwork("Recovery: no network — waiting for it to come back");
        co_return false;
    case RecoveryVerdict::sameNodeAlive:
        if (!hasHung_ || !entries.recoverFromEntryDown("stuck_connecting"))
            AppLogger::vpn.info("Recovery: our node answers — transient drop, retrying the same address");
        co_return true;
    case RecoveryVerdict::moveTo:
        if ((storedPersonalConfig() || entries.currentEntryPick()) && !manager_.channel().isOnBundledServiceAccount())
            co_await entries.node.handleNodeDeath();
        else
            moveTo(verdict.endpoint);
        co_return true;
    }
}

void DropRecovery::moveTo(const VPNEndpoint &endpoint)
{
    if (std::exchange(manager_.recovery().burst.didFailoverThisBurst, true))
        return;
    AppLogger::vpn.error("Recovery: node is down — moving to %s", endpoint.domain);
    ConnectReporter::reportFailover("recovery_move", endpoint.domain);
    manager_.entries().node.endpointOverride = endpoint;
}

Task<bool> DropRecovery::attempt()
{
    if (attempts_ > 1)
        co_await sleep(std::min<Seconds>(0.75s * (1 << attempts_), 15s));
    else if (!manager_.entries().trial.isNetworkSilent)
        co_await askReplacementOncePerBurst();
    if (co_await isCancelled())
        co_return false;
    if (NetworkWait::hasNoPath()) {
        if (--attempts_ == 0)
            hasDiagnosed_ = didAskReplacement_ = false;
        waitForNetwork("Network still unavailable, deferring reconnect");
        co_return false;
    }
    // The tunnel that hung may not show its stop yet.
    if ((std::exchange(hasHung_, false) || !isRaisedOnDemand()) && manager_.status->isDown()) {
        if (!manager_.autoReconnectEnabled || !co_await connect())
            co_return true;
        co_await sleep(5s);
    }
    // A tunnel that comes up cancels this step.
    co_await until(manager_.status, &VPNStatus::isDown);
    co_return true;
}

/// Makes the next attempt. False when the connect threw.
Task<bool> DropRecovery::connect()
{
    manager_.setStatus(VPNStatus::disconnected);
    // Steps that were tried while no node answered don't count as tried.
    if (manager_.entries().trial.isNetworkSilent)
        manager_.entries().dropWalk();
    std::optional<VPNManagerError> own;
    try {
        co_await manager_.flow().connect({.automatic = true});
        co_return true;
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
    if (tunnel != TunnelStatus::connecting && (tunnel != TunnelStatus::connected || isTunnelSilent_))
        return false;
    AppLogger::vpn.info("On-demand already restarted tunnel (NE status: %ld) — skipping app-level reconnect",
                        int(tunnel));
    if (tunnel == TunnelStatus::connected)
        manager_.acceptConnected();
    else
        manager_.setStatus(VPNStatus::connecting);
    return true;
}

Task<> DropRecovery::askReplacementOncePerBurst()
{
    if (std::exchange(didAskReplacement_, true)) {
        AppLogger::vpn.info("Replacement already asked in this burst — not asking again");
        co_return;
    }
    const auto &node = manager_.entries().node;
    const VPNEndpoint old{node.lastAppliedZuriruHost().value_or(""), node.lastAppliedZuriruPort().value_or(443)};
    const bool answers = !old.domain.isEmpty() && co_await EndpointResolver::probe(old, 3s);
    if (co_await isCancelled())
        co_return;
    if (answers) {
        AppLogger::vpn.info("Old node %s:%ld still answers — not reporting it unreachable; asking the plain "
                            "assignment instead",
                            old.domain, old.port);
        didAskReplacement_ = false;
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
    isExhausted_ = true;
    auto facts = NetworkInfo::facts();
    facts["attempts"] = maxAttempts();
    ClientEventQueue::shared().track({.event = "bg_reconnect_failed", .context = facts});
}
