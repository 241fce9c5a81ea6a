/*
 * Moves the tunnel to a location that the person picks. pick() records the choice and start() runs
 * perform(), which leads through switchOver(): probe the location, tell the service, fetch what a
 * new tunnel needs, lower the old tunnel and raise the new one. A newer pick raises generation_,
 * and the overtaken run then leaves the shared fields alone. loweredAt_ holds the count of
 * connects at which a tunnel was lowered, so a later run can go on from there. Since others may
 * act during a wait, mayGoOn() is asked again between the steps.
 */
#include "TAVIONE/connection/location/LocationSwitchCoordinator.h"

#include "Platform/tasks/Promise.h"
#include "Platform/tasks/Timing.h"
#include "Platform/values/EnumTexts.h"
#include "Platform/world/World.h"
#include "TAVICore/account/AccountEpoch.h"
#include "TAVICore/catalogue/VPNEntries.h"
#include "TAVICore/events/ClientEventQueue.h"
#include "TAVICore/log/AppLogger.h"
#include "TAVICore/tunnel/ConfigLink.h"
#include "TAVICore/tunnel/TunnelRecords.h"
#include "TAVIONE/connection/VPNManager.h"
#include "TAVIONE/connection/VPNManagerError.h"
#include "TAVIONE/connection/config/PersonalConfig.h"
#include "TAVIONE/connection/config/StoredConfig.h"
#include "TAVIONE/connection/entries/EntryChooser.h"
#include "TAVIONE/connection/flow/ConnectFlow.h"
#include "TAVIONE/connection/location/VPNLocationService.h"
#include "TAVIONE/connection/profile/TunnelProfile.h"
#include "TAVIONE/connection/recovery/TunnelRecovery.h"
#include "TAVIONE/connection/traffic/TrafficWatch.h"

// Counts from Run::startedAt, which is set anew after the probe and after a successful prefetch,
// so a whole switch may take longer than 30 s.
static constexpr auto deadline = 30s;

static VPNManager &manager()
{
    return VPNManager::shared();
}

static bool isOffline()
{
    return manager().recovery().network.deviceOffline();
}

/// Whether a connect to an imported source is under way, which would go on whatever is chosen now.
static bool isImportOnItsWay()
{
    return manager().flow().isConnectInFlight() && !manager().flow().followsAccount();
}

/// Lets the widget and on-demand raise a lowered tunnel on the account's own source.
static void leaveImportedSource()
{
    if (!ImportedSource::stored())
        return;
    ImportedSource::note({});
    // The marker is moved only if an own configuration is stored, and one that points at the
    // service channel is left as it is.
    if (const auto own = storedPersonalConfig(); own && !zuriruMarkerPointsAtServiceChannel())
        manager().config().repointZuriruMarker(*own);
}

static void track(const QString &group, ClientEventQueue::Event event)
{
    event.event = "location_switch";
    event.reason = group;
    ClientEventQueue::shared().track(event);
}

// What one switch knows from its beginning. The defaults are read when start() builds the run,
// before its first wait, so that later steps can compare with the moment of the pick.
struct LocationSwitchCoordinator::Run {
    QString group;
    bool wasConnected = false;
    int generation = 0;
    /// The service refused the pick; all that is left to do is an inherited reconnect.
    bool isRefused = false;
    // The tunnel is up but carries nothing. announce() then passes this on to selectLocation()
    // just as it does for a device that is offline.
    bool hasDeadZuriru = false;
    std::optional<QString> fromHost = manager().entries().node.lastAppliedZuriruHost();
    int userOffCount = manager().userOffCount();
    AccountEpoch account;
    Seconds startedAt = Clock::shared().uptime();

    Seconds timeLeft() const { return deadline - (Clock::shared().uptime() - startedAt); }
    void restartClock() { startedAt = Clock::shared().uptime(); }
    bool isCalledOff() const
    {
        // A count that has moved on means that the person has switched off since the pick, even if
        // a tunnel is up again.
        return !account.isCurrent() || manager().userOffCount() != userOffCount || manager().isSwitchedOff();
    }
    /// Whether a tunnel was raised since the pick, or since the person switched off the one that was there: not at the
    /// picked location, or there although it was refused.
    bool hasTunnelRisenAstray() const
    {
        // The last comparison covers both outcomes. With A picked and accepted, a tunnel at B
        // gives false == false and counts, while one at A doesn't; with A refused, a tunnel at A
        // gives true == true and counts.
        return (!wasConnected || manager().userOffCount() != userOffCount) && manager().status->isActive()
            && manager().flow().followsAccount() && (manager().entries().currentGroup() == group) == isRefused;
    }
};

const QStringList &textsOf(LocationSwitchCoordinator::Phase)
{
    static const QStringList texts{"idle", "checking", "disconnecting", "notifying_server", "reconnecting"};
    return texts;
}

LocationSwitchCoordinator &LocationSwitchCoordinator::shared()
{
    return World::shared<LocationSwitchCoordinator>();
}

bool LocationSwitchCoordinator::movesTunnel() const
{
    // Once the tunnel is lowered, a connect by somebody else ends the move, since the run doesn't
    // go on after it.
    return isSwitching() && hasTunnel_ && userOffCount_ == manager().userOffCount()
        && (!loweredAt_ || manager().flow().isUndisturbedSince(*loweredAt_));
}

Task<> LocationSwitchCoordinator::moveEnded() const
{
    while (movesTunnel()) {
        // Promise, listener and observation belong to one round and end with it. The loop's
        // condition is asked again after each signal, because a change of phase or status needn't
        // be the end of the move.
        const Promise<> news;
        const QObject listener;
        connect(this, &LocationSwitchCoordinator::changed, &listener, [news] { news.finish(); });
        // Somebody who switches off or connects ends it before its next step does.
        const auto status =
            manager().status.observe([news](const auto &) { news.finish(); }, Published<VPNStatus>::SkipFirst);
        if (!co_await news.unlessCancelled())
            co_return;
    }
}

void LocationSwitchCoordinator::pick(const QString &group)
{
    auto &locations = VPNLocationService::shared();
    const auto &flow = manager().flow();
    const bool isThere = !isSwitching() && manager().status.get() == VPNStatus::connected && flow.followsAccount()
        && manager().entries().currentGroup() == group;
    // Noted at the first pick of a switch: a second one would find the own source already chosen
    // and lose the one to return to. For the same reason this must come before chooseSource().
    if (!isSwitching()) {
        leftSource_.reset();
        if (const auto source = chosenSourceId(); source && selectedProfileURL())
            leftSource_ = {*source, ImportedSource::stored()};
    }
    locations.recordSelection(group);
    chooseSource(ownSourceId);
    if (isThere) {
        VPNLocationService::dropPendingAssignment("the person picked the tunnel's location");
        // The tunnel is already at the location, so nothing is lowered. The service may still have
        // to hear of the pick, and a false answer brings back the source that was left.
        tasks_.start([this]() -> Task<> {
            if (!co_await VPNLocationService::shared().tellUntoldPick())
                returnToSource();
        });
        return;
    }
    start(group, manager().status->isActive() || isImportOnItsWay());
}

/// Starts the switch to a recorded pick.
void LocationSwitchCoordinator::start(const QString &group, bool wasConnected)
{
    task_.cancel();
    // Somebody else has connected since, and that tunnel is one to be moved.
    if (loweredAt_ && !manager().flow().isUndisturbedSince(*loweredAt_))
        loweredAt_.reset();
    answeredProbe_.reset();
    startedOffline_ = isOffline();
    userOffCount_ = manager().userOffCount();
    // Three cases leave something to move: an active tunnel or import outside the service channel,
    // a tunnel that an overtaken run has lowered, and a connect of such a run that is still under
    // way. The last two arise when a second pick comes in the middle of a switch.
    hasTunnel_ = (wasConnected && !manager().isOnServiceChannel()) || loweredAt_ || raising_.isRunning();
    // The person asks for a new try.
    VPNEntries::shared().forgetFailures(group);
    manager().entries().trial = {};
    // The widget may raise the tunnel before the service has answered.
    if (!hasTunnel_) {
        leaveImportedSource();
        manager().entries().pointAtChosenLocation();
    }
    // The new number overtakes a run that is still ending: perform() returns early for it and
    // touches neither the phase nor loweredAt_.
    task_ = tasks_.start(perform({group, hasTunnel_, ++generation_}));
    setPhase(Phase::notifyingServer);
}

void LocationSwitchCoordinator::setPhase(Phase phase)
{
    phase_ = phase;
    Q_EMIT changed();
}

Task<> LocationSwitchCoordinator::perform(Run run)
{
    try {
        co_await switchOver(&run);
    } catch (const TaskCancelled &) {
    }
    // An overtaken run stops here. Otherwise a loweredAt_ that equals the count of connects means
    // that a tunnel was lowered and nobody has connected since, so the recovery is asked to raise
    // it, unless the run was called off.
    if (run.generation != generation_)
        co_return;
    // On-demand would wait out its hold, and tell nobody of a failure.
    if (const auto lowered = std::exchange(loweredAt_, {});
        lowered == manager().flow().connectGeneration() && !run.isCalledOff())
        manager().recovery().connectUnlessUp();
    if (!manager().status->isActive())
        manager().entries().pointAtChosenLocation();
    // This comes last because setPhase() wakes moveEnded(), whose callers then find a lowered
    // tunnel already handed over to the recovery.
    setPhase(Phase::idle);
}

Task<> LocationSwitchCoordinator::switchOver(Run *run)
{
    if (run->wasConnected && hasStoredEntriesBlock() && manager().status.get() == VPNStatus::connected)
        co_await probe(run);
    const auto outcome = co_await announce(run);
    run->isRefused = outcome.kind == LocationSelectOutcome::refused;
    if (outcome.kind == LocationSelectOutcome::accepted) {
        co_await manager().entries().updates.refreshStaleEntriesBlock(run->group, run->timeLeft() - 1s);
        co_await fetchForNextStart();
        if (co_await isCancelled())
            co_return;
    }
    // A tunnel that rose while the service was asked becomes this run's to move. The present count
    // of switch-offs is taken over with it, or isCalledOff() would still end the run.
    if (run->hasTunnelRisenAstray()) {
        run->wasConnected = hasTunnel_ = true;
        run->userOffCount = userOffCount_ = manager().userOffCount();
        loweredAt_.reset();
    } else if (run->isRefused && !loweredAt_) {
        // A refused pick ends here while the old tunnel is untouched. If a tunnel was already
        // lowered, the run goes on, since it has to be raised again.
        co_return;
    }
    // Each step runs only if the one before it allows it: a failed prefetch keeps the old tunnel,
    // and one that doesn't come down isn't followed by a connect.
    if (run->wasConnected && mayGoOn(*run) && co_await prefetch(run) && co_await lower(run))
        co_await reconnect(run);
}

/// Without stored entries the widget can raise the picked location only from a configuration of it.
Task<> LocationSwitchCoordinator::fetchForNextStart()
{
    const auto isNeeded = [this] {
        return !hasTunnel_ && !manager().status->isActive() && !hasStoredEntriesBlock()
            && manager().flow().followsAccount() && !zuriruMarkerPointsAtServiceChannel();
    };
    if (!isNeeded())
        co_return;
    try {
        const auto served = co_await withTimeout(5s, manager().config().fetchVPNConfig("location_prefetch"));
        // Asked again because the fetch may take up to 5 s: if a tunnel has begun to rise
        // meanwhile, the stored configuration and the marker are left as they are.
        if (!isNeeded() || !isPersonalConfig(served.config))
            co_return;
        storePersonalConfig(served.config);
        manager().entries().node.noteApplied(served.config);
        manager().config().repointZuriruMarker(served.config);
        VPNLocationService::shared().configsStaleSinceLocationChange = false;
    } catch (const std::exception &) {
        // A tunnel that rises on the old configuration is moved by followUnappliedPick().
    }
}

void LocationSwitchCoordinator::followUnappliedPick()
{
    const auto &locations = VPNLocationService::shared();
    const auto chosen = locations.explicitSelection();
    if (chosen && locations.configsStaleSinceLocationChange && !isSwitching() && manager().flow().followsAccount()
        && manager().entries().currentGroup() != chosen && !hasStoredEntriesBlock()) {
        // This run follows an earlier pick and leaves no source behind, so there is none to return
        // to if it fails.
        leftSource_.reset();
        start(*chosen, true);
    }
}

/// Whether the run was not overtaken, has time left, and nobody else has taken its tunnel in hand.
bool LocationSwitchCoordinator::mayGoOn(const Run &run)
{
    // Before the lowering, a manual disconnect ends the run. Afterwards the tunnel is down by the
    // run's own doing, and a changed count of connects is the sign that somebody else has acted.
    const bool isDisturbed = loweredAt_ ? !manager().flow().isUndisturbedSince(*loweredAt_)
                                        : manager().isManualDisconnect && !isImportOnItsWay();
    if (run.generation != generation_ || run.isCalledOff() || isDisturbed)
        return false;
    if (run.timeLeft() > 0s)
        return true;
    // An overtaken or disturbed run has returned above, so a timeout is told only by the one still
    // in charge. If it has lowered the tunnel, the desired state is restored as well.
    reportDeadline(run.group);
    revertIfProbeAnswered(run.group, "timeout");
    if (loweredAt_)
        manager().profile().onDemand.restoreDesiredStateAfterFailedSwitch();
    return false;
}

Task<> LocationSwitchCoordinator::probe(Run *run)
{
    if (co_await isCancelled())
        throw TaskCancelled();
    setPhase(Phase::checking);
    const auto verdict = co_await manager().entries().scout.probeLocationFromZuriru(run->group);
    if (co_await isCancelled())
        throw TaskCancelled();
    setPhase(Phase::notifyingServer);
    // The probe's time isn't charged to the switch: the 30 s begin here.
    run->restartClock();

    // Kept for a later failure: if the location answered and the switch still fails,
    // revertIfProbeAnswered() takes the choice back.
    if (verdict == EntryScout::Verdict::Answers)
        answeredProbe_ = run->group;
    if (verdict == EntryScout::Verdict::Dead) {
        AppLogger::vpn.error("LocationSwitch: %s did not answer the probe from the extension — switching anyway",
                             run->group);
        track(run->group, {.state = "probe_ignored", .detail = "probe_dead"});
    }
    run->hasDeadZuriru =
        manager().status.get() == VPNStatus::connected && co_await manager().traffic().carriesNothing();
    if (run->hasDeadZuriru) {
        AppLogger::vpn.error(
            "LocationSwitch: tunnel carries no inbound since the first-byte miss — skipping POST /vpn/location");
    }
}

Task<LocationSelectOutcome> LocationSwitchCoordinator::announce(Run *run)
{
    if (co_await isCancelled() || !run->account.isCurrent())
        throw TaskCancelled();
    const bool offline = isOffline();
    const auto outcome =
        co_await VPNLocationService::shared().selectLocation(run->group, run->hasDeadZuriru || offline);
    // A run cancelled while the service answered must neither track nor revert anything, as the
    // choice may belong to a newer pick by now.
    if (co_await isCancelled())
        throw TaskCancelled();
    switch (outcome.kind) {
    case LocationSelectOutcome::refused:
        returnToSource();
        track(run->group, {.state = "refused", .detail = outcome.reason});
        AppLogger::vpn.info("LocationSwitch: refused (403 %s) — tunnel untouched, choice reverted", outcome.reason);
        break;
    // An unconfirmed pick isn't a refused one: switchOver() skips the refresh of the entries but
    // goes on to move the tunnel.
    case LocationSelectOutcome::unconfirmed: {
        const auto *why = offline ? "no_network" : "unreachable";
        track(run->group, {.state = "requested", .result = run->hasDeadZuriru ? "dead_zuriru" : why});
        AppLogger::vpn.error(
            "LocationSwitch: POST /vpn/location unreachable — the next /vpn/config carries the choice");
        break;
    }
    case LocationSelectOutcome::accepted:
        track(run->group, {.state = "requested", .result = outcome.needsReconnect ? "true" : "false"});
    }
    co_return outcome;
}

/// Without stored entries the new tunnel needs a configuration, and the service may be reachable only through the
/// old one.
Task<bool> LocationSwitchCoordinator::prefetch(Run *run)
{
    if (manager().status.get() != VPNStatus::connected || hasStoredEntriesBlock())
        co_return true;
    auto &config = manager().config();
    std::exception_ptr error;
    try {
        // Gets the time left less one second, but at least 5 s: 20 s left give 19 s, 3 s left give
        // 5 s. After a success the clock starts again, so the lowering has the full deadline
        // before it.
        co_await withTimeout(std::max<Seconds>(5s, run->timeLeft() - 1s), config.prefetchLocationConfig());
        run->restartClock();
    } catch (const std::exception &) {
        error = std::current_exception();
    }
    const bool isOvertaken = co_await isCancelled() || !run->account.isCurrent();
    if (!error && !isOvertaken)
        co_return true;
    // Dropped for an overtaken run as well, so that a newer pick doesn't start on the former one's
    // configuration.
    config.dropPrefetchedSwitchConfig();
    if (isOvertaken)
        co_return false;

    AppLogger::vpn.error("LocationSwitch: the new location's config did not arrive through the live tunnel — tunnel "
                         "kept, choice reverted");
    auto context = ConfigFetchFailure{ClientEventQueue::reason(error), config.lastConfigFetchStep()}.fields();
    context["zuriruKept"] = "true";
    track(run->group, {.state = "not_applied", .detail = "config_unavailable", .context = context});
    // The old tunnel still runs, so the choice goes back whether or not a probe has answered,
    // unlike in failSwitch().
    revert();
    manager().entries().elsewhere.tellClosed(run->group);
    co_return false;
}

Task<bool> LocationSwitchCoordinator::lower(Run *run)
{
    if (!mayGoOn(*run))
        co_return false;
    setPhase(Phase::disconnecting);
    // A second pick may find the tunnel already lowered by the run that it overtook. Then the
    // disconnect is left out and just the new location is pointed at.
    if (!loweredAt_) {
        AppLogger::vpn.info("LocationSwitch: disconnecting after the server accepted");
        manager().entries().noteBeginning();
        manager().recovery().stopBurst("location_switch");
        manager().disconnect(false);
        manager().recovery().noteStart();
        // Read after the disconnect, so that the steps before it don't pass for somebody else's
        // connect in mayGoOn().
        loweredAt_ = manager().flow().connectGeneration();
        leaveImportedSource();
    }
    manager().entries().pointAtChosenLocation();

    // Waits up to 12 s, and below up to 6 s more, each cut to the time left. With 10 s left the
    // first wait is 10 s, and if the tunnel isn't down by then, mayGoOn() reports the deadline.
    bool isDown = co_await manager().waitForStatus(VPNStatus::disconnected, std::min<Seconds>(12s, run->timeLeft()));
    if (!mayGoOn(*run))
        co_return false;
    setPhase(Phase::reconnecting);
    if (!isDown) {
        AppLogger::vpn.error("LocationSwitch: disconnect did not complete within 12s — continuing anyway");
        isDown = co_await manager().waitForStatus(VPNStatus::disconnected, std::min<Seconds>(6s, run->timeLeft()));
    }
    if (isDown)
        co_await sleep(0.5s);
    if (!mayGoOn(*run))
        co_return false;
    if (!isDown) {
        AppLogger::vpn.error("LocationSwitch: skipping reconnect — still not .disconnected after 18s total");
        failSwitch(run->group, "reconnect_skipped");
    }
    co_return isDown;
}

/// Neither the deadline nor a newer pick cancels the connect: it tells its outcome whenever that comes.
Task<> LocationSwitchCoordinator::reconnect(Run *run)
{
    AppLogger::vpn.info("LocationSwitch: reconnecting with new location (%ld s of the deadline left)",
                        qint64(run->timeLeft() / 1s));
    // A task of its own with a copy of the run, since the connect may outlast the run that
    // perform() holds. It is waited for at least 1 s, however near the deadline is.
    raising_ = tasks_.start(raise(*run));
    try {
        co_await withTimeout(std::max<Seconds>(1s, run->timeLeft()), raising_);
    } catch (const TimedOut &) {
        reportDeadline(run->group);
    }
}

Task<> LocationSwitchCoordinator::raise(Run run)
{
    auto &flow = manager().flow();
    if (!mayGoOn(run))
        co_return;
    // lower() has set it. With the value taken out, perform() doesn't ask the recovery for a
    // second connect while this one is under way.
    const int lowered = *std::exchange(loweredAt_, {});
    // EngineWatch handles a lost tunnel as an unexpected end, with a reconnect, only while this is
    // false.
    manager().isManualDisconnect = false;
    QString failure;
    bool isFinal = false;
    try {
        if (!co_await flow.connect({.profileSubscriptionUrl = ImportedSource::stored()}))
            failure = "the connect was turned away";
    } catch (const std::exception &) {
        const auto error = std::current_exception();
        const auto own = errorAs<VPNManagerError>(error);
        // A VPN service that has died says nothing of the location.
        if (const auto system = errorAs<VPNError>(error); system && system->isLostProcess())
            answeredProbe_.reset();
        failure = describe(error);
        // Trying again wouldn't help at the device limit or without the permission, so such a
        // failure isn't handed to the recovery below.
        isFinal = isDeviceLimit(error) || (own && own->code == VPNManagerError::permissionDenied);
    }
    if (run.generation != generation_ || run.isCalledOff())
        co_return;

    // perform() goes idle once the deadline has passed, so an idle coordinator means that this
    // outcome comes late.
    const bool isLate = !isSwitching();
    // Asked first: without a network the outcome says nothing of the location, so the choice is
    // neither confirmed nor reverted.
    if (isOffline()) {
        track(run.group, {.state = "no_network"});
    } else if (failure.isEmpty()) {
        if (!run.isRefused)
            confirmSwitch(run, isLate ? std::optional("after_timeout") : std::nullopt);
    } else if (flow.connectGeneration() <= lowered + 1 && !manager().status->isActive()) {
        // The count may have risen by one at most, for this connect itself. If the tunnel was
        // lowered at 7, a failure at 8 is told here; at 9 another connect has followed, and this
        // failure no longer matters.
        AppLogger::vpn.error("LocationSwitch: reconnect failed%s: %s", isLate ? " after the deadline" : "", failure);
        // A late failure is followed up like that of any connect.
        if (!isLate && !isFinal) {
            // Set again so that perform() finds a lowered tunnel with an unchanged count and lets
            // the recovery try once more.
            loweredAt_ = flow.connectGeneration();
            manager().recovery().noteStart();
        }
        failSwitch(run.group, isLate ? "connect_failed_after_timeout" : "connect_failed");
    }
}

void LocationSwitchCoordinator::confirmSwitch(const Run &run, const std::optional<QString> &detail)
{
    const auto &locations = VPNLocationService::shared();
    const auto toHost = manager().entries().node.lastAppliedZuriruHost();
    const auto applied = locations.group(toHost);
    // A host of no known location is tracked as "unknown" and reverts nothing. With stored
    // entries, another location than the picked one is put down to the walk through them; without
    // entries it is a failed switch.
    const bool isElsewhere = applied && applied != run.group;
    const bool isWalked = isElsewhere && hasStoredEntriesBlock();

    const auto &fetchFailure = manager().flow().lastConnectConfigFetch;
    auto context = fetchFailure ? fetchFailure->fields() : QJsonObject();
    context["fromHost"] = run.fromHost.value_or("");
    context["toHost"] = toHost.value_or("");
    context["appliedGroup"] = locations.groupLabel(toHost);
    if (isWalked)
        context["entries"] = "moved";
    const auto *known = isElsewhere ? "stale_entry" : "confirmed";
    track(run.group, {.state = applied ? known : "unknown", .detail = detail, .context = context});

    if (isWalked) {
        AppLogger::vpn.info(
            "LocationSwitch: the walk raised %s instead of %s — not reverted, the walk drops the choice", *applied,
            run.group);
    } else if (isElsewhere) {
        failSwitch(run.group, "stale_entry");
    }
    // This must follow failSwitch(), which needs the answered probe to decide whether the choice
    // goes back.
    answeredProbe_.reset();
}

void LocationSwitchCoordinator::failSwitch(const QString &group, const QString &why)
{
    track(group, {.state = "not_applied", .detail = why});
    revertIfProbeAnswered(group, why);
    manager().profile().onDemand.restoreDesiredStateAfterFailedSwitch();
}

void LocationSwitchCoordinator::reportDeadline(const QString &group) const
{
    AppLogger::vpn.error("LocationSwitch: overall deadline (%ld s) hit in phase %s", deadline.count(), textOf(phase_));
    track(group, {.state = "not_applied", .result = "timeout", .detail = textOf(phase_)});
}

void LocationSwitchCoordinator::revertIfProbeAnswered(const QString &group, const QString &why)
{
    if (answeredProbe_ != group)
        return;
    // Cleared before the revert, so one answered probe leads to one revert at most, even when a
    // late failure follows the deadline.
    answeredProbe_.reset();
    QJsonObject context{{"why", why}};
    if (const auto &probe = manager().entries().scout.lastLocationProbe) {
        context["probeIface"] = probe->iface.value_or("");
        context["probeOk"] = QString::number(probe->ok);
        context["probeLate"] = QString::number(probe->late);
        context["probeTotal"] = QString::number(probe->total);
    }
    track(group, {.state = "reverted", .detail = why, .context = context});
    AppLogger::vpn.error("LocationSwitch: %s answered the probe but the switch failed (%s) — choice reverted", group,
                         why);
    revert();
}

void LocationSwitchCoordinator::revert()
{
    auto &locations = VPNLocationService::shared();
    // The selection is rolled back at once, as the argument is worked out; the restoring that
    // follows runs on as a task.
    tasks_.start(locations.restoreServerSelection(locations.rollbackAfterFailedSwitch()));
    returnToSource();
}

void LocationSwitchCoordinator::returnToSource()
{
    const auto left = std::exchange(leftSource_, {});
    // The source is given back once, and not in place of an imported one that has been chosen
    // since.
    if (!left || selectedProfileURL())
        return;
    chooseSource(left->id);
    // A tunnel that is on its way stays on the source that it had.
    if (manager().recovery().isIdle())
        manager().entries().followChosenSource();
    else if (!manager().status->isActive() && left->inTunnel)
        manager().entries().followSource(left->inTunnel);
}

void LocationSwitchCoordinator::handleZuriruMarkerWriteFailure()
{
    const auto &locations = VPNLocationService::shared();
    // Without a selected location the displayed one stands in. With neither there is nothing to
    // track or revert, and the failure is just logged.
    auto group = locations.selectedGroup().get();
    if (const auto displayed = locations.displayedLocation(); !group && displayed)
        group = displayed->group;
    if (group)
        failSwitch(*group, "marker_write_failed");
    else
        AppLogger::vpn.error("LocationSwitch: the tunnel's file was not written, and no location is known to tell of");
}
