#include "TAVIONE/connection/entries/EntryScout.h"

#include "Platform/tasks/Timing.h"
#include "Platform/vpn/VPNConnection.h"
#include "TAVICore/catalogue/VPNEntries.h"
#include "TAVICore/log/AppLogger.h"
#include "TAVIONE/connection/VPNManager.h"
#include "TAVIONE/connection/entries/EntryChooser.h"
#include "TAVIONE/connection/location/VPNLocationService.h"
#include "TAVIONE/connection/profile/TunnelProfile.h"
#include "TAVIONE/connection/recovery/TunnelRecovery.h"
#include "TAVIONE/network/NetworkInfo.h"

namespace {

constexpr auto debounce = 1s;
constexpr auto preProbeLimit = 6s;
constexpr auto preProbeGrace = 6s;
constexpr auto preProbeLifetime = 600s;
constexpr auto switchProbeLifetime = 30s;

/// The steps up to a tier that a handshake can tell something about.
std::vector<EntryWalk::Step> firstChoices(const EntryWalk &walk, EntryWalk::Tier last)
{
    auto steps = walk.plan();
    std::erase_if(steps, [last](const EntryWalk::Step &step) { return step.h3 || step.tier > last; });
    return steps;
}

void logPreProbe(const QString &reason, const QString &group, const std::vector<EntryWalk::Step> &steps,
                 const QList<EntryProbe::Answer> &answers, Seconds took)
{
    QSet<QString> relayed;
    for (const auto &step : steps) {
        if (step.relay)
            relayed << step.probeKey;
    }
    const auto overRelays = std::ranges::count_if(
        answers, [&](const auto &answer) { return answer.ok && relayed.contains(answer.address + '|' + answer.name); });
    AppLogger::vpn.info("Entries pre-probe (%s): %s %ld/%ld answered, via RU %ld/%ld, %ld ms", reason, group,
                        std::ranges::count_if(answers, &EntryProbe::Answer::ok), steps.size(), overRelays,
                        relayed.size(), qint64(took / 1ms));
}

Task<std::optional<QList<EntryProbe::Answer>>> askTunnel(VPNConnection *tunnel, QList<EntryProbe::Target> targets)
{
    try {
        const auto reply =
            co_await withTimeout(EntryProbe::replyTimeout(targets), tunnel->sendMessage(EntryProbe::message(targets)));
        co_return EntryProbe::answers(reply.value_or(QByteArray()));
    } catch (...) {
        co_return std::nullopt;
    }
}

} // namespace

EntryWalk::Circumstances EntryScout::circumstances(const VPNEntriesBlock &block, const QString &net)
{
    const auto &entries = VPNEntries::shared();
    const auto &locations = VPNLocationService::shared();
    auto failedAt = entries.recentlyFailedAt();
    auto failedOverRelay = entries.recentlyFailedOverRelay();
    // What the service has closed is left for when all else fails.
    for (const auto &entry : block.entries) {
        if (locations.isOutOfService(entry.group))
            failedAt[entry.id] = failedOverRelay[entry.id] = Clock::shared().now();
    }
    return {.group = locations.explicitSelection(),
            .home = block.assigned ? block.assigned->group : std::nullopt,
            .failedAt = failedAt,
            .failedOverRelay = failedOverRelay,
            .failedH3 = entries.recentlyFailedH3(),
            .failedRelay = entries.recentlyFailedRelay(),
            .net = net,
            .pickAllowed = locations.hasSelectableExplicitChoice(),
            .now = Clock::shared().now()};
}

void EntryScout::restartPreProbe(const QString &reason)
{
    tasks_.cancelAll();
    tasks_.start(preProbeEntries(reason));
}

bool EntryScout::isIdle() const
{
    return manager_.status->isDown() && manager_.recovery().burst.connectAttemptNumber == 0;
}

Task<> EntryScout::preProbeEntries(QString reason)
{
    if (!co_await sleep(debounce) || !isIdle())
        co_return;
    const auto kind = NetworkInfo::kind();
    const auto block = storedEntries();
    if (kind == "none" || !block)
        co_return;
    const auto walk = EntryWalk::plan(*block, circumstances(*block, kind));
    const auto steps = firstChoices(walk, EntryWalk::PickedViaRu);
    if (!walk.group || !walk.current || steps.empty())
        co_return;

    const auto begun = Clock::shared().uptime();
    QList<EntryProbe::Answer> answers;
    for (const auto &wave : EntryProbe::waves(EntryWalk::targets(steps), 3, 16)) {
        answers << co_await EntryProbe::run(wave, preProbeLimit, preProbeGrace, Route::OutsideTunnel);
        if (co_await isCancelled() || !isIdle())
            co_return;
    }
    const auto net = NetworkInfo::memoryLabel(kind);
    if (NetworkInfo::kind() == "none" || NetworkInfo::memoryLabel(NetworkInfo::kind()) != net)
        co_return;
    preProbe_ = {*walk.current, net, answers, Clock::shared().uptime()};
    logPreProbe(reason, *walk.current, steps, answers, preProbe_->at - begun);
}

Task<EntryScout::Verdict> EntryScout::probeLocationFromZuriru(QString group, EntryWalk::Tier last)
{
    const auto block = storedEntries();
    auto *tunnel = manager_.profile().connection();
    if (!block || !tunnel || tunnel->status != TunnelStatus::connected)
        co_return Verdict::Unknown;
    group = group.toLower();
    const auto walk = EntryWalk::plan(*block,
                                      {.group = group,
                                       .net = NetworkInfo::kind(),
                                       .pickAllowed = VPNLocationService::shared().isSelectable(group),
                                       .now = Clock::shared().now()});
    const auto asked = EntryWalk::targets(firstChoices(walk, last));
    if (walk.current != group || asked.isEmpty())
        co_return Verdict::Unknown;

    const auto answers = co_await askTunnel(tunnel, asked);
    if (!answers) {
        AppLogger::vpn.info("Location probe via tunnel: no answer from the extension — switching the old way");
        co_return Verdict::Unknown;
    }
    LocationProbe found{.total = answers->size()};
    for (const auto &answer : *answers) {
        found.ok += answer.ok;
        found.late += answer.late.value_or(false);
        if (!found.iface && !answer.iface.value_or("").isEmpty())
            found.iface = answer.iface;
    }
    lastLocationProbe = found;
    AppLogger::vpn.info("Location probe via tunnel: %s %ld/%ld answered (%ld late) of %ld via %s", group, found.ok,
                        found.total, found.late, asked.size(), found.iface.value_or("?"));
    if (NetworkInfo::kind() == "none")
        co_return Verdict::Unknown;
    if (found.ok == 0)
        co_return found.late == found.total ? Verdict::Unknown : Verdict::Dead;
    switchProbe_ = {.group = group, .answers = *answers, .at = Clock::shared().uptime()};
    co_return Verdict::Answers;
}

std::optional<int> EntryScout::seed(EntryWalk &walk, const QString &net)
{
    const auto now = Clock::shared().uptime();
    // Silence or a refusal may have been the network's, so those are asked again.
    const auto takeGoodOnes = [&](QList<EntryProbe::Answer> answers) {
        answers.removeIf([](const auto &answer) { return !answer.ok; });
        walk.noteWave({}, answers);
    };
    std::optional<int> age;
    if (preProbe_ && preProbe_->group == walk.current && preProbe_->net == net
        && now - preProbe_->at <= preProbeLifetime) {
        takeGoodOnes(preProbe_->answers);
        age = int((now - preProbe_->at).count());
    }
    // The newer answers are noted last, and so replace the older.
    const auto probe = std::exchange(switchProbe_, {});
    if (probe && probe->group == walk.current && now - probe->at <= switchProbeLifetime)
        takeGoodOnes(probe->answers);
    return age;
}
