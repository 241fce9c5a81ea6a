#include "TAVICore/catalogue/EntryWalk.h"

#include "TAVICore/catalogue/VPNEntries.h"

namespace {

std::optional<QString> lowered(const std::optional<QString> &text)
{
    return text && !text->isEmpty() ? std::optional(text->toLower()) : std::nullopt;
}

/// The steps that a plan may hold, each with what decides on its place.
class StepCollector {
public:
    StepCollector(const VPNEntriesBlock &block, const EntryWalk::Circumstances &known)
        : block_(block), known_(known), remembered_(known.remembered.begin(), known.remembered.end())
    {
        QSet<QString> proven;
        for (const auto &key : known.remembered)
            proven << key.section('|', 1, 1);
        auto relays = block.relays;
        std::ranges::stable_sort(relays, {}, [&](const VPNRelay &relay) {
            return std::pair(known.failedRelay.contains(relay.addr), !proven.contains(relay.addr));
        });
        const QSet<qint64> drained(block.relayDrain.begin(), block.relayDrain.end());
        for (const auto &relay : std::as_const(relays))
            (drained.contains(relay.id) ? draining_ : relays_) << relay;

        QSet<QString> left;
        for (const auto &entry : block.entries) {
            if (known.directFailed.contains(entry.id))
                left << entry.group.value_or("").toLower();
        }
        if (known.directFailed.size() >= 3 && left.size() > 1 && !block.relays.isEmpty())
            directBlockedAt_ = std::nextafter(std::ranges::min(known.directFailed), 0.0);
    }

    /// Says whether there was any.
    bool addRelayed(const VPNEntry &entry, bool isCurrent)
    {
        auto relays = reaching(entry, relays_);
        const auto draining = reaching(entry, draining_);
        if (relays.isEmpty())
            relays = draining;
        else
            drainSkipped += int(draining.size());
        for (const auto &relay : std::as_const(relays)) {
            const int tier = isCurrent ? EntryWalk::PickedViaRu : EntryWalk::ViaRu;
            // That the direct way to an entry has failed says nothing against its relays. Over a relay that has failed,
            // the entries that have failed themselves still come last.
            add({.entry = entry, .address = relay.addr, .tier = tier, .relay = relay},
                known_.failedOverRelay.value(entry.id) + (known_.failedRelay.contains(relay.addr) ? known_.now : 0));
        }
        return !relays.isEmpty();
    }

    void addDirect(const VPNEntry &entry, bool isCurrent)
    {
        const bool speaksH3 = block_.speaksH3(entry.id) && !known_.failedH3.contains(entry.id);
        const double failedAt = std::max(known_.failedAt.value(entry.id), isCurrent ? 0 : directBlockedAt_);
        for (const auto &address : entry.literalAddresses()) {
            EntryWalk::Step step{
                .entry = entry, .address = address, .tier = isCurrent ? EntryWalk::Picked : EntryWalk::Others};
            add(step, failedAt);
            step.h3 = true;
            if (speaksH3)
                add(std::move(step), failedAt);
        }
    }

    /// Steps that have failed come last, the oldest failure first; the others by tier, in each the remembered ones
    /// first.
    std::vector<EntryWalk::Step> sorted()
    {
        std::ranges::stable_sort(
            found_, {}, [](const Found &found) { return std::tuple(found.failedAt, found.step.tier, found.isNew); });
        std::vector<EntryWalk::Step> steps;
        for (auto &found : found_)
            steps.push_back(std::move(found.step));
        return steps;
    }

    int drainSkipped = 0;

private:
    struct Found {
        EntryWalk::Step step;
        bool isNew;
        double failedAt;
    };

    /// No connect gets through more than a few relays for one entry.
    QList<VPNRelay> reaching(const VPNEntry &entry, const QList<VPNRelay> &relays) const
    {
        constexpr auto mostRelays = 8;
        QList<VPNRelay> some;
        for (auto relay = relays.begin(); relay != relays.end() && some.size() < mostRelays; ++relay) {
            if (!block_.isRelayDead(*relay, entry.id))
                some << *relay;
        }
        return some;
    }

    void add(EntryWalk::Step step, double failedAt)
    {
        step.makeKeys();
        step.hasFailed = failedAt > 0 && failedAt >= known_.goodAt.value(step.key);
        const bool isForgotten =
            step.relay && known_.relayTtl && known_.now - known_.goodAt.value(step.key) > *known_.relayTtl;
        const bool isNew = isForgotten || !remembered_.contains(step.key);
        if (!isNew)
            step.tier = std::min<int>(step.tier, EntryWalk::Remembered);
        found_.push_back({step, isNew, step.hasFailed ? failedAt : 0});
    }

    const VPNEntriesBlock &block_;
    const EntryWalk::Circumstances &known_;
    QList<VPNRelay> relays_, draining_;
    /// Where three entries have failed directly, and not all in one place, the network blocks that way. Then the relays
    /// come before it for the entries of other locations too, but those that have failed themselves are still the last.
    double directBlockedAt_ = 0;
    QSet<QString> remembered_;
    std::vector<Found> found_;
};

} // namespace

void EntryWalk::Step::makeKeys()
{
    key = VPNEntries::goodStepKey(entry.id, address, h3);
    probeKey = address + '|' + entry.name;
}

EntryWalk EntryWalk::plan(const VPNEntriesBlock &block, const Circumstances &known)
{
    EntryWalk walk;
    walk.blockV = block.v;
    walk.group = lowered(known.group);
    QSet<QString> served;
    for (const auto &entry : block.entries)
        served << entry.group.value_or(QString()).toLower();
    for (const auto &first : {known.pickAllowed ? walk.group : std::nullopt, lowered(known.home)}) {
        if (!walk.current && first && served.contains(*first))
            walk.current = first;
    }
    const bool relayForced = block.relayForced.value_or(false);
    if (!relayForced) {
        const auto blocked = block.directBlockedList(known.net.value_or(""));
        walk.directBlocked = blocked.ids;
        walk.blockedBy = blocked.source;
    }

    StepCollector steps(block, known);
    for (const auto &entry : block.inOrder()) {
        const bool isCurrent = walk.current && lowered(entry.group) == walk.current;
        if (entry.manualOnly && !(isCurrent && walk.current == walk.group))
            continue;
        const bool isRelayed = steps.addRelayed(entry, isCurrent);
        const bool isBlocked = relayForced || walk.directBlocked.contains(entry.id);
        if (!isBlocked && !(isRelayed && known.directFailed.contains(entry.id)))
            steps.addDirect(entry, isCurrent);
    }
    walk.plan_ = steps.sorted();
    walk.relayDrainSkipped = steps.drainSkipped;
    return walk;
}

std::vector<EntryWalk::Step> EntryWalk::toProbe(int perSNI, int limit) const
{
    std::vector<Step> wave;
    QHash<QString, int> ofName;
    QSet<QString> asked;
    for (const auto &step : plan_) {
        if (std::ssize(wave) >= limit)
            break;
        if (step.h3 || verdict(step) != Verdict::None || tried.contains(step.key) || asked.contains(step.probeKey))
            continue;
        if (ofName[step.entry.name] >= perSNI)
            continue;
        ++ofName[step.entry.name];
        asked << step.probeKey;
        wave.push_back(step);
    }
    return wave;
}

void EntryWalk::noteWave(const std::vector<Step> &wave, const QList<EntryProbe::Answer> &answers)
{
    for (const auto &answer : answers) {
        verdicts_[answer.address + '|' + answer.name] = answer.late.value_or(false) ? Verdict::Late
            : answer.ok                                                             ? Verdict::Ok
                                                                                    : Verdict::Dead;
        if (answer.iface)
            probeInterface = answer.iface;
        hasNetworkAnswered_ |= answer.ok && !wave.empty();
    }
    for (const auto &step : wave) {
        if (!verdicts_.contains(step.probeKey))
            verdicts_[step.probeKey] = Verdict::Late;
    }
}

void EntryWalk::forgetProbes()
{
    verdicts_.clear();
    hasNetworkAnswered_ = false;
}

EntryWalk::Verdict EntryWalk::verdict(const Step &step) const
{
    return step.h3 ? Verdict::None : verdicts_.value(step.probeKey, Verdict::None);
}

QString EntryWalk::probeVerdict(const Step &step) const
{
    switch (verdict(step)) {
    case Verdict::Ok:
        return "ok";
    case Verdict::Late:
        return "late";
    case Verdict::Dead:
        return "dead";
    case Verdict::None:
        break;
    }
    return "none";
}

bool EntryWalk::probeDead(const Step &step) const
{
    return verdict(step) == Verdict::Dead;
}

bool EntryWalk::isOfChoice(const Step &step) const
{
    return group && current == group && lowered(step.entry.group) == group;
}

std::optional<EntryWalk::Step> EntryWalk::next(bool beginsWithChoice) const
{
    if (retryLast_)
        return last_;
    // Where nothing but relays answers, the network blocks the direct way, and each try would cost seconds. But it may
    // only be slow, and a relay may answer without carrying anything: so every third try leaves it its turn.
    const bool isDirectBlocked = hasNetworkAnswered_ && tried.size() % 3 != 2
        && std::ranges::none_of(plan_, [&](const Step &step) { return !step.relay && verdict(step) == Verdict::Ok; });
    const auto rank = [&](const Step &step) {
        const auto told = verdict(step);
        const bool leads =
            beginsWithChoice && !last_ && isOfChoice(step) && !(told == Verdict::Dead && hasNetworkAnswered_);
        const bool isDoubtful = step.hasFailed || (isDirectBlocked && !step.relay);
        // Among those, the plan's order holds.
        return std::tuple(!leads, told == Verdict::Dead, isDoubtful, isDoubtful ? 0 : step.tier, told);
    };
    const Step *best = nullptr;
    for (const auto &step : plan_) {
        if ((!best || rank(step) < rank(*best)) && !tried.contains(step.key))
            best = &step;
    }
    return best ? std::optional(*best) : std::nullopt;
}

void EntryWalk::markTried(const Step &step)
{
    tried << step.key;
    last_ = step;
    retryLast_ = false;
}

void EntryWalk::repeatLast()
{
    if (!last_)
        return;
    tried.remove(last_->key);
    retryLast_ = true;
}

bool EntryWalk::repeatLastOnce()
{
    if (!last_ || retried.contains(last_->key))
        return false;
    retried << last_->key;
    repeatLast();
    return true;
}

bool EntryWalk::retryStalled()
{
    // A chosen location that has failed before gets one try, which leaves the time for other ways.
    return last_ && !last_->h3 && !last_->reserve && !last_->relay && !(last_->hasFailed && isOfChoice(*last_))
        && repeatLastOnce();
}

qsizetype EntryWalk::remaining() const
{
    return std::ranges::count_if(plan_, [this](const Step &step) { return !tried.contains(step.key); });
}

void EntryWalk::appendReserve(const QList<VPNEntry> &entries, qint64 v, const QHash<qint64, double> &failedAt)
{
    if (std::exchange(reserveAppended_, true))
        return;
    reserveV = v;
    QSet<QString> known;
    for (const auto &step : plan_)
        known << step.key;
    auto byFailure = entries;
    std::ranges::stable_sort(byFailure, {}, [&](const auto &entry) { return failedAt.value(entry.id); });
    for (const auto &entry : std::as_const(byFailure)) {
        for (const auto &address : entry.literalAddresses()) {
            Step step{.entry = entry, .address = address, .reserve = true, .tier = Reserve};
            step.makeKeys();
            if (!known.contains(step.key))
                plan_.push_back(std::move(step));
        }
    }
}

QList<EntryProbe::Target> EntryWalk::targets(const std::vector<Step> &steps)
{
    QList<EntryProbe::Target> targets;
    for (const auto &step : steps)
        targets << EntryProbe::Target{step.address, step.entry.name};
    return targets;
}
