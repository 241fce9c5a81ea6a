/*
 * Tests which VPN entries complete a TLS handshake, and carries the question and its answers as
 * JSON between two sides. The asking side packs targets with message() and waits no longer than
 * replyTimeout(); the answering side unpacks them with targets() and probes them in answer(), wave
 * after wave, outside the tunnel. Both sides divide targets with the same waves() and constants,
 * so the waiting time fits the work. allowed() narrows a list to what an entries block contains.
 */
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

// An address that can't be parsed and a failed connection both give the default result, so one bad
// target doesn't end its wave.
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

} // namespace

JSON_FIELDS(EntryProbe::Target, address, name)
JSON_FIELDS(EntryProbe::Answer, address, name, ok, late, iface)

Task<EntryProbe::TLSResult> EntryProbe::tlsResult(QString address, QString sni, Seconds timeout)
{
    try {
        // Running out of time looks the same to the caller as a failed handshake.
        co_return co_await withTimeout(timeout, handshake(address, sni, Route::System));
    } catch (const TimedOut &) {
        co_return TLSResult();
    }
}

Task<QList<EntryProbe::Answer>> EntryProbe::run(QList<Target> targets, Seconds timeout, Seconds grace, Route route,
                                                Wanted wanted)
{
    const auto begun = Clock::shared().uptime();
    const Promise<> isOver;
    // The upper bound of a wave: with 2 s and 0.5 s, an answer at 2.3 s is still taken but marked
    // late, and after 2.5 s nobody waits.
    const Timer limit = Clock::shared().after(timeout + grace, [isOver] { isOver.finish(); });
    std::optional<Timer> afterGoodAnswer;
    // Keyed by index, so answers come out in the order of the targets, whichever finishes first.
    // Targets without an answer in time are absent.
    QMap<qsizetype, Answer> answers;
    const auto ask = [&](qsizetype index) -> Task<> {
        const auto &target = targets.at(index);
        const auto result = co_await handshake(target.address, target.name, route);
        const bool isLate = Clock::shared().uptime() - begun > timeout;
        answers[index] = {target.address, target.name, result.ok, isLate, result.iface};
        // Ends the wave at once when everyone has answered, or when the first target succeeds and
        // the caller wants just that one.
        if (answers.size() == targets.size() || (result.ok && index == 0 && wanted == Wanted::firstChoice))
            isOver.finish();
        else if (result.ok && !afterGoodAnswer)
            afterGoodAnswer = Clock::shared().after(grace, [isOver] { isOver.finish(); });
    };
    // Declared after the state that the asks refer to, and so destroyed before it. Keep this
    // order.
    TaskOwner asks(co_await runningTask());
    for (qsizetype index = 0; index < targets.size(); ++index)
        asks.start(ask(index));
    // Without targets no ask would finish the promise, and the wait would last until the limit.
    if (!targets.isEmpty())
        co_await isOver;
    co_return answers.values();
}

// Spreads targets over waves so that no name has more than perSNI in one wave, keeping their order
// within a wave. With perSNI 2, five targets of one name make waves of 2, 2 and 1.
QList<QList<EntryProbe::Target>> EntryProbe::waves(const QList<Target> &targets, int perSNI, int limit)
{
    QList<QList<Target>> waves;
    struct Place {
        qsizetype wave = 0;
        int taken = 0;
    };
    QHash<QString, Place> places;
    qsizetype firstOpen = 0;
    for (const auto &target : targets) {
        auto &place = places[target.name];
        // A name moves on when its share of the wave is used up or the wave is already full. With
        // a limit of 16, a seventeenth name starts at wave 0, finds it closed and goes to wave 1.
        if (place.taken >= perSNI || place.wave < firstOpen)
            place = {std::max(place.wave + 1, firstOpen), 0};
        waves.resize(std::max(waves.size(), place.wave + 1));
        waves[place.wave] << target;
        ++place.taken;
        while (firstOpen < waves.size() && waves[firstOpen].size() >= limit)
            ++firstOpen;
    }
    return waves;
}

QByteArray EntryProbe::message(const QList<Target> &targets)
{
    return messagePrefix + encode(targets);
}

std::optional<QList<EntryProbe::Target>> EntryProbe::targets(const QByteArray &message)
{
    // The prefix tells probe messages from others; without it the text isn't decoded at all.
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
    // Waves run one after another, so their longest times add up: three waves give 2 + 3 × 2.5 =
    // 9.5 s. From twelve waves on, the cap of 30 s applies.
    return std::min<Seconds>(2s + count * (waveTimeout + waveGrace), 30s);
}

QList<EntryProbe::Target> EntryProbe::allowed(const QList<Target> &targets, const VPNEntriesBlock &block)
{
    QSet<QString> relays;
    for (const auto &relay : block.relays)
        relays << relay.addr;
    QHash<QString, QSet<QString>> addressesByName;
    for (const auto &entry : block.entries)
        addressesByName[entry.name] += QSet(entry.addresses.begin(), entry.addresses.end());
    auto allowed = targets;
    allowed.removeIf([&](const Target &target) {
        const auto own = addressesByName.constFind(target.name);
        // The name must be in the block, and the address must be a relay's or belong to that very
        // name. An address listed only under another name is refused.
        return own == addressesByName.cend() || !(relays.contains(target.address) || own->contains(target.address));
    });
    return allowed;
}

Task<QByteArray> EntryProbe::answer(QList<Target> targets)
{
    QList<Answer> answers;
    // Each wave is awaited before the next begins, which keeps the number of simultaneous
    // handshakes within waveLimit.
    for (const auto &wave : waves(targets, wavePerSNI, waveLimit))
        answers << co_await run(wave, waveTimeout, waveGrace, Route::OutsideTunnel);
    co_return encode(answers);
}
