#include "TAVIONE/connection/entries/EntryChooser.h"

#include "Platform/json/Json.h"
#include "Platform/tasks/Timing.h"
#include "Platform/vpn/VPNConnection.h"
#include "TAVICore/brand/ServiceAccount.h"
#include "TAVICore/catalogue/SignedVPNEntries.h"
#include "TAVICore/catalogue/VPNEntries.h"
#include "TAVICore/events/ClientEventQueue.h"
#include "TAVICore/log/AppLogger.h"
#include "TAVICore/network/NetworkAPI.h"
#include "TAVICore/policy/ClientPolicy.h"
#include "TAVICore/tunnel/ConfigLink.h"
#include "TAVICore/tunnel/StartMarks.h"
#include "TAVICore/tunnel/TunnelConfigFile.h"
#include "TAVICore/tunnel/TunnelRecords.h"
#include "TAVICore/tunnel/ZuriruEntryRecord.h"
#include "TAVIONE/connection/VPNManager.h"
#include "TAVIONE/connection/channel/ServiceChannel.h"
#include "TAVIONE/connection/config/PersonalConfig.h"
#include "TAVIONE/connection/flow/ConnectFlow.h"
#include "TAVIONE/connection/location/VPNLocationService.h"
#include "TAVIONE/connection/profile/TunnelProfile.h"
#include "TAVIONE/connection/recovery/TunnelRecovery.h"
#include "TAVIONE/connection/reports/ConnectReporter.h"
#include "TAVIONE/network/NetworkInfo.h"

namespace {

constexpr int wavePerSNI = 3;
constexpr int waveSize = 16;
constexpr auto handshakeLimit = 2.5s;
constexpr auto handshakeGrace = 0.5s;
constexpr auto serviceWait = 3s;

QString tierName(int tier)
{
    static const QStringList names = {"picked", "picked_via_ru", "remembered", "others", "via_ru"};
    return names.value(tier - EntryWalk::Picked, "reserve");
}

/// The account's own configuration, from wherever it was stored last.
std::optional<QString> ownConfig()
{
    const auto stored = storedPersonalConfig();
    const auto cached = stored ? std::nullopt : ConfigCache::read();
    return cached && isPersonalConfig(*cached) ? cached : stored;
}

bool serves(const VPNEntry &entry, const QString &group)
{
    return entry.group && entry.group->compare(group, Qt::CaseInsensitive) == 0;
}

} // namespace

std::optional<VPNEntriesBlock> storedEntries()
{
    const auto &entries = VPNEntries::shared();
    return entries.enabled ? entries.current() : std::nullopt;
}

bool hasStoredEntriesBlock()
{
    return storedEntries().has_value();
}

bool entriesBlockContainsGroup(const VPNEntriesBlock &block, const QString &group)
{
    return std::ranges::any_of(
        block.entries, [&](const VPNEntry &entry) { return serves(entry, group) && block.order.contains(entry.id); });
}

EntryChooser::EntryChooser(VPNManager &manager)
    : scout(manager), updates(manager), node(manager), elsewhere(manager), manager_(manager)
{
}

std::optional<VPNEntriesBlock> EntryChooser::currentEntriesBlock() const
{
    return ImportedSource::stored() ? std::nullopt : storedEntries();
}

std::optional<EntryPick> EntryChooser::currentEntryPick() const
{
    const auto block = storedEntries();
    if (!block)
        return std::nullopt;
    const auto walk = EntryWalk::plan(*block, circumstances(*block));
    auto steps = walk.plan();
    if (const auto first = nextStepOf(walk))
        steps.insert(steps.begin(), *first);
    for (const auto &step : steps) {
        if (auto pick = EntryPick::of(step, block->v, *block->credentials))
            return pick;
    }
    return std::nullopt;
}

std::optional<EntryWalk::Step> EntryChooser::nextStepOf(const EntryWalk &walk) const
{
    return walk.next(!trial.hasTried(walk.group));
}

std::optional<VPNEntry> EntryChooser::currentEntry() const
{
    const auto block = VPNEntries::shared().storedBlock();
    const auto entry = block && lastPick_ ? block->entry(lastPick_->entryId) : std::nullopt;
    // The extension may have taken another entry since.
    const bool isApplied =
        entry && entry->name.compare(node.lastAppliedZuriruHost().value_or(entry->name), Qt::CaseInsensitive) == 0;
    return isApplied ? entry : std::nullopt;
}

std::optional<QString> EntryChooser::currentGroup() const
{
    if (manager_.channel().isOnBundledServiceAccount())
        return std::nullopt;
    const auto entry = currentEntry();
    return entry && entry->group ? entry->group : VPNLocationService::shared().group(node.lastAppliedZuriruHost());
}

void EntryChooser::setWalk(std::optional<EntryWalk> walk)
{
    walk_ = std::move(walk);
    refreshWalkingFlag();
}

void EntryChooser::dropWalk()
{
    trial.forgetTry();
    setWalk({});
}

void EntryChooser::burstEnded(bool hasTunnel)
{
    hasArrived_ |= hasTunnel;
    setWalk({});
    node.forgetStandIn();
    if (hasTunnel)
        elsewhere.tellOfClosedChoice();
    const auto missed = elsewhere.elsewhere();
    if (missed && hasTunnel)
        return elsewhere.cameUp(*missed);
    trial = {};
    if (!missed || manager_.status.get() == VPNStatus::connected)
        return;
    // Only the file changes: the last attempt may have to be reported yet, with its own entry.
    if (const auto pick = currentEntryPick(); pick && !zuriruMarkerPointsAtServiceChannel())
        manager_.config().repointZuriruMarker(pick->uri);
}

void EntryChooser::repeatStep()
{
    trial.forgetTry();
    if (walk_)
        walk_->repeatLast();
}

void EntryChooser::repeatStepOnce()
{
    trial.forgetTry();
    if (walk_)
        walk_->repeatLastOnce();
}

void EntryChooser::setEntrySwitchInFlight(bool inFlight)
{
    entrySwitchInFlight_ = inFlight;
    refreshWalkingFlag();
}

void EntryChooser::refreshWalkingFlag()
{
    const bool isWalking = walk_ || entrySwitchInFlight_ || manager_.recovery().network.awaitingNetworkForConnect();
    if (isWalking != manager_.isWalkingEntries)
        manager_.isWalkingEntries = isWalking;
}

EntryWalk::Circumstances EntryChooser::circumstances(const VPNEntriesBlock &block) const
{
    const auto &entries = VPNEntries::shared();
    const auto &recovery = manager_.recovery();
    const auto memory = recovery.network.currentNetworkKind();
    auto known = EntryScout::circumstances(block, recovery.network.networkKind());
    known.goodAt = entries.goodSavedAt(memory);
    known.remembered = known.goodAt.keys();
    known.relayTtl = ClientPolicy::value("relaySuccessTtlH") * 3600;
    // A press tries the direct way anew.
    if (recovery.drops.wasConnected)
        known.directFailed = entries.recentlyDirectFailed(memory);
    return known;
}

/// Keeps the walk while nothing that it was planned on has changed. False when there is none to be had.
bool EntryChooser::planEntriesWalk()
{
    const auto block = storedEntries();
    if (!block) {
        setWalk({});
        return false;
    }
    const auto known = circumstances(*block);
    const QSet<qint64> directFailed(known.directFailed.keyBegin(), known.directFailed.keyEnd());
    auto walk = EntryWalk::plan(*block, known);
    if (walk_ && !walk_->exhausted() && walk_->blockV == walk.blockV && walk_->group == walk.group
        && walk_->directBlocked == walk.directBlocked && walkDirectFailed_ == directFailed)
        return true;

    walkDirectFailed_ = directFailed;
    if (walk.plan().empty()) {
        setWalk({});
        return false;
    }
    const auto memory = manager_.recovery().network.currentNetworkKind();
    preProbeAge_ = scout.seed(walk, memory);
    AppLogger::vpn.info("Entries walk: %ld steps (block v%ld, group %s, current %s, %s remembered %ld)",
                        walk.plan().size(), block->v, walk.group.value_or("auto"), walk.current.value_or("all"), memory,
                        std::ranges::count(walk.plan(), EntryWalk::Remembered, &EntryWalk::Step::tier));
    setWalk(std::move(walk));
    return true;
}

Task<> EntryChooser::probeEntriesBeforeConnect()
{
    const bool isFirst = manager_.recovery().burst.connectAttemptNumber <= 1;
    if (isFirst)
        setWalk({});
    manager_.reporter().beginConnectSeries();
    if (isFirst && hasStoredEntriesBlock() && updates.areNetListsStale())
        co_await updates.fetchNetLists("connect", serviceWait);
    if (co_await isCancelled() || !planEntriesWalk())
        co_return;
    if (walk_->needsReserve()) {
        if (!manager_.recovery().network.deviceOffline())
            co_await askForReserve();
        // A change of the network has dropped the walk meanwhile, and begins another.
        if (co_await isCancelled() || !planEntriesWalk())
            co_return;
        appendReserveEntries();
    }
    // The uplink may have gone since the probes, and taken the chosen location's step with it.
    if (const auto next = nextStepOf(*walk_);
        next && walk_->last() && trial.hasTried(walk_->group) && leavesChoice(*next))
        walk_->forgetProbes();
    co_await probeInWaves();
    co_await waitForUplink();
}

/// What lies behind a new network may come late. Where everything refuses, other hosts too, nothing is tried yet.
Task<> EntryChooser::waitForUplink()
{
    auto &network = manager_.recovery().network;
    const auto mayComeYet = [&] {
        const auto best = walk_ ? walk_->next() : std::nullopt;
        return best && walk_->probeDead(*best) && !walk_->hasNetworkAnswered() && network.mayUplinkCome();
    };
    for (bool isThere = false; !isThere && mayComeYet();) {
        isThere = co_await network.isUplinkThere();
        if (!isThere && !co_await sleep(1s))
            co_return;
        if (walk_)
            walk_->forgetProbes();
        co_await probeInWaves();
    }
}

bool EntryChooser::leavesChoice(const EntryWalk::Step &step) const
{
    const auto &last = walk_->last();
    return walk_->group && !step.reserve && !serves(step.entry, *walk_->group)
        && (!last || serves(last->entry, *walk_->group));
}

Task<> EntryChooser::askForReserve()
{
    const auto begun = Clock::shared().uptime();
    try {
        // The reply brings the signed list along.
        co_await withTimeout(serviceWait, api::fetchNetworkPolicy());
        AppLogger::vpn.info("Entries walk: steps 1–5 failed — reserve asked from the server in %ld ms",
                            qint64((Clock::shared().uptime() - begun) / 1ms));
    } catch (...) {
        AppLogger::vpn.info("Entries walk: reserve ask failed (%s) — last accepted list", std::current_exception());
    }
}

void EntryChooser::appendReserveEntries()
{
    if (!walk_ || !walk_->needsReserve())
        return;
    const auto reserve = SignedVPNEntries::shared().current().value_or(VPNEntriesPayload());
    walk_->appendReserve(reserve.entries, reserve.v, VPNEntries::shared().recentlyFailedAt());
    AppLogger::vpn.info("Entries walk: reserve %ld entries appended (v%ld)", reserve.entries.size(), reserve.v);
}

Task<> EntryChooser::probeInWaves()
{
    const auto &network = manager_.recovery().network;
    qsizetype answered = 0, probed = 0, waves = 0;
    while (walk_ && answered == 0 && manager_.status.get() != VPNStatus::connected) {
        auto wave = walk_->toProbe(wavePerSNI, waveSize);
        if (wave.empty())
            break;
        if (network.deviceOffline()) {
            AppLogger::vpn.info("Entries probe: no network — no verdict");
            co_return;
        }
        const auto answers = co_await EntryProbe::run(EntryWalk::targets(wave), handshakeLimit, handshakeGrace,
                                                      Route::OutsideTunnel, EntryProbe::Wanted::firstChoice);
        if (network.deviceOffline()) {
            AppLogger::vpn.info("Entries probe: network lost during the probe — answers dropped");
            co_return;
        }
        answered = std::ranges::count_if(answers, &EntryProbe::Answer::ok);
        probed += std::ssize(wave);
        ++waves;
        // When the first step answers, nobody waits for the others. They don't count as late, and are asked again if it
        // fails.
        if (answered > 0 && answers[0].ok && answers[0].address + '|' + answers[0].name == wave[0].probeKey)
            wave.resize(1);
        if (walk_)
            walk_->noteWave(wave, answers);
    }
    trial.isNetworkSilent = walk_ && !walk_->hasNetworkAnswered();
    if (trial.isNetworkSilent)
        trial.forgetTry();
    if (waves > 0) {
        AppLogger::vpn.info("Entries probe: %ld/%ld answered in %ld wave(s) via %s", answered, probed, waves,
                            walk_ ? walk_->probeInterface.value_or("?") : "?");
    }
}

std::optional<EntryPick> EntryChooser::nextEntryPick()
{
    auto &entries = VPNEntries::shared();
    const auto block = storedEntries();
    if (!block || !planEntriesWalk())
        return std::nullopt;
    appendReserveEntries();
    const auto step = nextStepOf(*walk_);
    if (!step)
        return std::nullopt;
    // A walk begins elsewhere only when the chosen location has refused its probes, or can't be used at all.
    if (walk_->group && (!walk_->last() || serves(step->entry, *walk_->group)))
        trial.noteTried(*walk_->group);
    if (leavesChoice(*step))
        reportLeavingChoice(*step);
    walk_->markTried(*step);
    noteStep(*step);
    entries.noteGoodCandidate(step->entry.id, step->address, step->h3,
                              manager_.recovery().network.currentNetworkKind());
    return EntryPick::of(*step, step->reserve ? walk_->reserveV : block->v, *block->credentials);
}

void EntryChooser::noteStep(const EntryWalk::Step &step)
{
    const auto &plan = walk_->plan();
    const auto attempt = walk_->tried.size() + walk_->retried.size();
    const qint64 dead = std::ranges::count_if(plan, [this](const auto &other) { return walk_->probeDead(other); });
    stepFields_ = {{"tier", tierName(step.tier)},
                   {"batch", step.tier},
                   {"step", step.tier},
                   {"attempt", attempt},
                   {"steps", qint64(plan.size())},
                   {"probe", walk_->probeVerdict(step)},
                   {"probeDead", dead},
                   {"probeIface", toJson(walk_->probeInterface)},
                   {"preProbe", toJson(preProbeAge_)}};
    AppLogger::vpn.info("Entries walk step %ld/%ld: entry %ld tier %s batch %ld probe %s%s%s", attempt, plan.size(),
                        step.entry.id, tierName(step.tier), step.tier, walk_->probeVerdict(step), step.h3 ? " h3" : "",
                        step.relay ? " via relay " + QString::number(step.relay->id) : "");
}

void EntryChooser::reportLeavingChoice(const EntryWalk::Step &step) const
{
    AppLogger::vpn.error("Every entry of the chosen group %s failed — moving to entry %ld of %s", *walk_->group,
                         step.entry.id, step.entry.group.value_or("?"));
    auto context = NetworkInfo::facts();
    context["entryId"] = step.entry.id;
    context["entriesV"] = walk_->blockV;
    ClientEventQueue::shared().track({.event = "location_switch",
                                      .reason = walk_->group,
                                      .state = "entries_failed",
                                      .result = "auto_switch",
                                      .context = context});
}

void EntryChooser::notePick(const std::optional<EntryPick> &pick)
{
    lastPick_ = pick;
    if (!pick)
        stepFields_ = {};
    VPNEntries::shared().noteAttempt(lastConnectEntryId(), pick && pick->h3, lastConnectRelay());
    const auto &locations = VPNLocationService::shared();
    StartMarks::notePick(locations.explicitSelection().value_or("*"), locations.hasSelectableExplicitChoice());
}

std::optional<qint64> EntryChooser::lastConnectEntryId() const
{
    return lastPick_ ? std::optional(lastPick_->entryId) : std::nullopt;
}

std::optional<QString> EntryChooser::lastConnectRelaySNI() const
{
    const auto hints = lastPick_ ? ZuriruEntryRecord::entryHints(lastPick_->uri) : std::nullopt;
    return hints ? std::optional(hints->sni) : std::nullopt;
}

QJsonObject EntryChooser::lastConnectEntryFields() const
{
    auto fields = stepFields_;
    if (!manager_.flow().otherVPNs.isEmpty())
        fields["foreignAtStart"] = true;
    if (!lastPick_)
        return fields;
    fields["entryId"] = lastPick_->entryId;
    fields["transport"] = lastPick_->h3 ? "h3" : "h2";
    fields["entriesV"] = lastPick_->version;
    fields["route"] = lastPick_->relay ? "via_ru" : lastPick_->from == "reserve" ? "reserve" : "direct";
    if (const auto &relay = lastPick_->relay) {
        fields["relayId"] = relay->id;
        fields["relayAddr"] = relay->addr;
        fields["relayDrainSkipped"] = walk_ ? walk_->relayDrainSkipped : 0;
    }
    return fields;
}

std::optional<qint64> EntryChooser::runningEntryId() const
{
    const auto started = ZuriruEntryRecord::startedEntryId();
    return started ? started : lastConnectEntryId();
}

void EntryChooser::followSource(const std::optional<QString> &source)
{
    if (source != ImportedSource::stored())
        pointAtSource(source);
}

void EntryChooser::followChosenSource()
{
    followSource(selectedProfileURL());
    returnToBeginning();
}

void EntryChooser::noteBeginning()
{
    hasArrived_ = false;
    if (!beginning_)
        beginning_ = appGroupZuriruConfig();
}

void EntryChooser::returnToBeginning()
{
    const auto beginning = std::exchange(beginning_, {});
    const auto block = currentEntriesBlock();
    const auto &locations = VPNLocationService::shared();
    if (!beginning || hasArrived_ || !block || locations.explicitSelection())
        return;
    const auto link = ConfigLink::parse(*beginning).value_or(ConfigLink());
    // The service may have replaced or closed that node since.
    const auto walk = EntryWalk::plan(*block, circumstances(*block));
    const auto way = std::ranges::find_if(walk.plan(), [&](const EntryWalk::Step &step) {
        return step.entry.name == link.host && link.value("addrs").value_or(step.address) == step.address
            && !locations.isOutOfService(step.entry.group);
    });
    pointAt(way == walk.plan().end() ? currentEntryPick() : EntryPick::of(*way, block->v, *block->credentials));
}

void EntryChooser::tunnelStood()
{
    beginning_.reset();
    elsewhere.tunnelStood();
    if (const auto entry = runningEntryId())
        VPNEntries::shared().clearFailed(*entry);
}

void EntryChooser::pointAtSource(const std::optional<QString> &source)
{
    const auto config = source ? configText(source) : ownConfig();
    const bool isKnown = config && !isServiceAccountConfig(appGroupZuriruConfig());
    if (source && !isKnown)
        return;
    ImportedSource::note(source);
    if (isKnown) {
        notePick({});
        node.noteApplied(*config);
        manager_.config().repointZuriruMarker(*config);
    }
    pointAtChosenLocation();
}

void EntryChooser::pointAtChosenLocation()
{
    if (currentEntriesBlock())
        pointAt(currentEntryPick());
}

void EntryChooser::pointAt(const std::optional<EntryPick> &pick)
{
    if (!pick || zuriruMarkerPointsAtServiceChannel())
        return;
    notePick(pick);
    node.noteApplied(pick->uri);
    manager_.config().repointZuriruMarker(pick->uri);
}

void EntryChooser::startFailed()
{
    const auto *connection = manager_.profile().connection();
    const auto error = connection ? connection->lastError() : std::nullopt;
    if (error && error->isLostProcess())
        repeatStepOnce();
    else if (const auto id = lastConnectEntryId())
        VPNEntries::shared().markFailed(*id, manager_.recovery().network.currentNetworkKind());
    else
        noteLocationTried();
}

void EntryChooser::noteLocationTried()
{
    const auto chosen = VPNLocationService::shared().explicitSelection();
    if (chosen && chosen->compare(currentGroup().value_or(""), Qt::CaseInsensitive) == 0 && !NetworkWait::hasNoPath())
        trial.noteTried(*chosen);
}

void EntryChooser::markDown(qint64 id)
{
    if (NetworkWait::hasNoPath())
        return;
    VPNEntries::shared().markFailed(id, manager_.recovery().network.currentNetworkKind());
    noteLocationTried();
}

bool EntryChooser::recoverFromEntryDown(const QString &reason, QJsonObject fields)
{
    // The extension's record is an earlier tunnel's as long as the attempt has not started its own.
    auto id = manager_.flow().isSwitching ? lastConnectEntryId() : runningEntryId();
    const auto entries = currentEntriesBlock().value_or(VPNEntriesBlock()).entries;
    // An account's first configuration names no entry, but leads to one all the same.
    const auto applied = std::ranges::find(entries, node.lastAppliedZuriruHost(), &VPNEntry::name);
    if (!id && applied != entries.end())
        id = applied->id;
    if (!id || entries.isEmpty()) {
        noteLocationTried();
        return false;
    }
    markDown(*id);
    AppLogger::vpn.error("Recovery (%s): entry %ld is down — marked failed, raising on the next entry without "
                         "/vpn/config",
                         reason, *id);
    fields["entryId"] = *id;
    ConnectReporter::reportFailover("entry_next", reason, fields);
    return true;
}

void EntryChooser::erase()
{
    VPNEntries::shared().clear();
    lastPick_.reset();
    beginning_.reset();
    stepFields_ = {};
    trial = {};
    node.forgetStandIn();
    node.noteApplied({});
}
