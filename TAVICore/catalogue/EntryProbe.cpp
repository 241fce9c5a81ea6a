#include "TAVICore/catalogue/EntryProbe.h"

#include "Platform/json/Json.h"
#include "Platform/network/Address.h"
#include "Platform/tasks/Timing.h"
#include "Platform/tls/Connection.h"

namespace {

const QByteArray messagePrefix = "probeEntries:";

// What the tunnel spends on one wave, and how large it is.
constexpr Seconds waveTimeout = 2s;
constexpr Seconds waveGrace = 0.5s;
constexpr int wavePerSNI = 2;
constexpr int waveLimit = 16;

Task<EntryProbe::TLSResult> handshake(QString address, QString sni, Route route)
{
    const auto target = parseSocketAddress(address);
    if (!target)
        co_return EntryProbe::TLSResult();
    try {
        const auto connection =
            co_await Connection::open(target->host.toString(), target->port, TLSOptions{.serverName = sni}, route);
        co_return EntryProbe::TLSResult{true, connection->interfaceName()};
    } catch (const ConnectionError &) {
        co_return EntryProbe::TLSResult();
    }
}

/// Nothing when the target is silent to the end of the grace.
Task<std::optional<EntryProbe::Answer>> ask(EntryProbe::Target target, Seconds timeout, Seconds grace, Route route)
{
    const auto begun = Clock::shared().uptime();
    try {
        const auto result = co_await withTimeout(timeout + grace, handshake(target.address, target.name, route));
        const bool isLate = Clock::shared().uptime() - begun > timeout;
        co_return EntryProbe::Answer{target.address, target.name, result.ok, isLate, result.iface};
    } catch (const TimedOut &) {
        co_return std::nullopt;
    }
}

} // namespace

JSON_FIELDS(EntryProbe::Target, address, name)
JSON_FIELDS(EntryProbe::Answer, address, name, ok, late, iface)

Task<EntryProbe::TLSResult> EntryProbe::tlsResult(QString address, QString sni, Seconds timeout)
{
    try {
        co_return co_await withTimeout(timeout, handshake(address, sni, Route::System));
    } catch (const TimedOut &) {
        co_return TLSResult();
    }
}

Task<QList<EntryProbe::Answer>> EntryProbe::run(QList<Target> targets, Seconds timeout, Seconds grace, Route route)
{
    QList<Task<std::optional<Answer>>> asks;
    for (const auto &target : targets)
        asks << ask(target, timeout, grace, route);
    QList<Answer> answers;
    for (const auto &answer : co_await all(asks)) {
        if (answer)
            answers << *answer;
    }
    co_return answers;
}

QList<QList<EntryProbe::Target>> EntryProbe::waves(const QList<Target> &targets, int perSNI, int limit)
{
    QList<QList<Target>> waves;
    auto left = targets;
    while (!left.isEmpty()) {
        QList<Target> wave;
        QList<Target> rest;
        QHash<QString, int> ofName;
        for (const auto &target : std::as_const(left)) {
            const bool fits = wave.size() < limit && ofName[target.name] < perSNI;
            (fits ? wave : rest) << target;
            ofName[target.name] += fits;
        }
        waves << wave;
        left = rest;
    }
    return waves;
}

QByteArray EntryProbe::message(const QList<Target> &targets)
{
    return messagePrefix + encode(targets);
}

std::optional<QList<EntryProbe::Target>> EntryProbe::targets(const QByteArray &message)
{
    if (!message.startsWith(messagePrefix))
        return std::nullopt;
    return tryDecode<QList<Target>>(message.mid(messagePrefix.size()));
}

std::optional<QList<EntryProbe::Answer>> EntryProbe::answers(const QByteArray &reply)
{
    return tryDecode<QList<Answer>>(reply);
}

Seconds EntryProbe::replyTimeout(const QList<Target> &targets)
{
    const auto count = double(waves(targets, wavePerSNI, waveLimit).size());
    return std::min<Seconds>(2s + count * (waveTimeout + waveGrace), 30s);
}

QList<EntryProbe::Target> EntryProbe::allowed(const QList<Target> &targets, const VPNEntriesBlock &block)
{
    QSet<QString> relays;
    for (const auto &relay : block.relays)
        relays << relay.addr;
    QMultiHash<QString, const VPNEntry *> byName;
    for (const auto &entry : block.entries)
        byName.insert(entry.name, &entry);
    QList<Target> allowed;
    for (const auto &target : targets) {
        const auto named = byName.values(target.name);
        if (std::ranges::any_of(named, [&](const auto *entry) {
                return relays.contains(target.address) || entry->addresses.contains(target.address);
            }))
            allowed << target;
    }
    return allowed;
}

Task<QByteArray> EntryProbe::answer(QList<Target> targets)
{
    QList<Answer> answers;
    for (const auto &wave : waves(targets, wavePerSNI, waveLimit))
        answers << co_await run(wave, waveTimeout, waveGrace, Route::OutsideTunnel);
    co_return encode(answers);
}
