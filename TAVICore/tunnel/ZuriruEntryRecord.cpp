#include "TAVICore/tunnel/ZuriruEntryRecord.h"

#include "Platform/defaults/Defaults.h"
#include "Platform/network/Address.h"
#include "Platform/tasks/Timing.h"
#include "TAVICore/brand/AppGroup.h"
#include "TAVICore/catalogue/VPNEntries.h"
#include "TAVICore/tunnel/ConfigLink.h"
#include "TAVICore/tunnel/PhaseProbe.h"
#include "TAVICore/tunnel/TrustZuriruConfig.h"

namespace {

constexpr auto startedEntryKey = "vpnEntries.startedEntryId";
constexpr auto startedStepKey = "vpnEntries.startedStep";

constexpr auto probeGenerationKey = "vpnEntryProbeGen";
constexpr auto probeCountKey = "vpnEntryProbeAddrs";
constexpr auto probeEntryKey = "vpnEntryProbeEntry";
constexpr auto probeStatesKey = "vpnEntryProbe";
constexpr auto probeDoneKey = "vpnEntryProbeDone";

constexpr SelectedEntry::Keys lastEntryKeys{"vpnLastEntryAddr", "vpnLastEntryAddrBy", "vpnLastEntryPingMs",
                                            "vpnLastEntryName"};
constexpr auto lastEntryAtKey = "vpnLastEntryAt";

constexpr auto probeTimeout = 5s;

void clearProbes()
{
    AppGroup::defaults().removeAll({probeGenerationKey, probeCountKey, probeEntryKey, probeStatesKey, probeDoneKey});
}

QString stateOf(const PhaseProbe &probe)
{
    if (probe.ok())
        return QString("ok:%1").arg(probe.ms);
    return probe.err == "timeout" ? *probe.err : "fail:" + *probe.err;
}

Task<> probeAndNote(QString address, QString sni, QString generation)
{
    const auto probe = co_await PhaseProbe::run(address, sni, probeTimeout);
    auto &suite = AppGroup::defaults();
    suite.transaction([&] {
        if (suite.get<QString>(probeGenerationKey) != generation)
            return;
        auto states = suite.get<QVariantMap>(probeStatesKey, {});
        states[address] = stateOf(probe);
        suite.set(probeStatesKey, states);
        if (!states.values().contains("pending"))
            suite.set(probeDoneKey, true);
    });
}

QJsonObject probeFacts()
{
    const auto &suite = AppGroup::defaults();
    const auto count = suite.get<qint64>(probeCountKey);
    if (!count)
        return {};
    QJsonObject facts{{"entryAddrCount", *count}};
    if (const auto entry = suite.get<qint64>(probeEntryKey))
        facts["entryProbeEntry"] = *entry;
    if (const auto states = suite.get<QVariantMap>(probeStatesKey, {}); !states.isEmpty())
        facts["entryProbe"] = QJsonObject::fromVariantMap(states);
    return facts;
}

QJsonObject probeFactsOf(const QString &address)
{
    const auto &suite = AppGroup::defaults();
    const QString state = suite.get<QVariantMap>(probeStatesKey, {}).value(address).toString();
    if (state.isEmpty())
        return {};
    const bool ok = state.startsWith("ok:");
    QJsonObject facts{{"ok", ok}};
    if (const auto entry = suite.get<qint64>(probeEntryKey))
        facts["entryId"] = *entry;
    bool isNumber = false;
    if (const qint64 ms = state.mid(3).toLongLong(&isNumber); ok && isNumber)
        facts["ms"] = ms;
    if (!ok)
        facts["err"] = state.startsWith("fail:") ? state.mid(5) : state;
    return facts;
}

QJsonObject withEntry(QJsonObject facts, const std::optional<SelectedEntry> &entry)
{
    if (!entry)
        return facts;
    const auto block = VPNEntries::shared().storedBlock();
    if (const auto relay = block ? block->relay(entry->address) : std::nullopt) {
        facts["route"] = "via_ru";
        facts["relayId"] = relay->id;
        facts["relayAddr"] = relay->addr;
        facts.remove("entryProbe");
        if (const auto probe = probeFactsOf(relay->addr); !probe.isEmpty())
            facts["entryProbe"] = probe;
        return facts;
    }
    facts["entryAddr"] = entry->address;
    facts["entryAddrBy"] = entry->by;
    if (entry->pingMs)
        facts["entryPingMs"] = *entry->pingMs;
    if (entry->name)
        facts["entryName"] = *entry->name;
    return facts;
}

} // namespace

std::optional<ZuriruEntryRecord::EntryHints> ZuriruEntryRecord::entryHints(const QString &uri)
{
    const auto entry = TrustZuriruConfig::entryNumber(uri);
    const auto link = ConfigLink::parse(uri);
    if (!entry || !link || link->host.isEmpty())
        return std::nullopt;
    auto addresses = link->value("addrs").value_or("").split(',');
    addresses.removeIf([](const QString &address) { return !parseSocketAddress(address); });
    if (addresses.isEmpty())
        return std::nullopt;
    const QString sni = link->value("sni").value_or("");
    return EntryHints{*entry, sni.isEmpty() ? link->host : sni, addresses};
}

void ZuriruEntryRecord::recordStartedEntry(const QString &uri)
{
    std::optional<QString> step;
    if (const auto hints = entryHints(uri); hints && hints->addresses.size() == 1) {
        const bool h3 = ConfigLink::parse(uri)->value("protocol") == "http3";
        step = VPNEntries::goodStepKey(hints->entry, hints->addresses.first(), h3);
    }
    AppGroup::defaults().set(startedEntryKey, TrustZuriruConfig::entryNumber(uri));
    AppGroup::defaults().set(startedStepKey, step);
}

std::optional<qint64> ZuriruEntryRecord::startedEntryId()
{
    return AppGroup::defaults().get<qint64>(startedEntryKey);
}

std::optional<QString> ZuriruEntryRecord::startedStep()
{
    return AppGroup::defaults().get<QString>(startedStepKey);
}

Task<> ZuriruEntryRecord::probeEntries(QString uri)
{
    clearProbes();
    const auto hints = entryHints(uri);
    if (!hints)
        co_return;
    const QString generation = QUuid::createUuid().toString(QUuid::WithoutBraces).toUpper();
    QVariantMap states;
    for (const auto &address : hints->addresses)
        states[address] = "pending";
    auto &suite = AppGroup::defaults();
    suite.transaction([&] {
        suite.set(probeGenerationKey, generation);
        suite.set(probeCountKey, states.size());
        suite.set(probeEntryKey, hints->entry);
        suite.set(probeStatesKey, states);
    });
    QList<Task<>> probes;
    for (const auto &address : states.keys())
        probes << probeAndNote(address, hints->sni, generation);
    co_await all(probes);
}

Task<> ZuriruEntryRecord::waitForEntryProbe()
{
    // Another process writes the outcomes, and nothing tells of it.
    constexpr auto pause = 0.25s;
    const auto &suite = AppGroup::defaults();
    for (Seconds waited{}; waited < 6.5s && suite.has(probeCountKey) && !suite.get(probeDoneKey, false);
         waited += pause)
        co_await sleepThrough(pause);
}

void ZuriruEntryRecord::writeLastEntry(const SelectedEntry &entry)
{
    lastEntryKeys.write(entry);
    AppGroup::defaults().set(lastEntryAtKey, Clock::shared().now());
}

std::optional<SelectedEntry> ZuriruEntryRecord::lastEntry()
{
    return lastEntryKeys.read();
}

void ZuriruEntryRecord::clearLastEntry()
{
    lastEntryKeys.write(std::nullopt);
    AppGroup::defaults().remove(lastEntryAtKey);
}

void ZuriruEntryRecord::clearAll()
{
    clearLastEntry();
    clearProbes();
}

QJsonObject ZuriruEntryRecord::entryFacts(const std::optional<SelectedEntry> &entry)
{
    return withEntry({}, entry);
}

QJsonObject ZuriruEntryRecord::lastEntryFacts()
{
    return withEntry(probeFacts(), lastEntry());
}
