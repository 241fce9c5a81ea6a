#include "ZuriruExt/start/SystemStartRoute.h"

#include "Platform/defaults/Defaults.h"
#include "Platform/network/Network.h"
#include "Platform/time/Clock.h"
#include "TAVICore/brand/AppGroup.h"
#include "TAVICore/catalogue/VPNEntries.h"
#include "TAVICore/tunnel/ConfigLink.h"
#include "TAVICore/tunnel/TrustZuriruConfig.h"

namespace {

// Their records name the entry "e", the kind of network "n", the address in use "a", the configured address "p" and
// the time "t".
constexpr auto historyKey = "vpnSystemStartHistory";
constexpr auto lastKey = "vpnSystemStartLast";
constexpr auto preferredKey = "vpnSystemStartPreferred";

constexpr auto historyWindow = 90s;
constexpr qsizetype historyLength = 12;
constexpr auto preferredLifetime = 6h;

bool isYoungerThan(const QVariantMap &record, Seconds limit)
{
    const Seconds age(Clock::shared().now() - record["t"].toDouble());
    return age >= -1s && age < limit;
}

/// The starts of the last 90 s on addresses that haven't been confirmed since.
QVariantList recentStarts()
{
    auto starts = AppGroup::defaults().get<QVariantList>(historyKey, {});
    starts.removeIf([](const QVariant &start) { return !isYoungerThan(start.toMap(), historyWindow); });
    return starts;
}

void recordStart(qint64 entry, const QString &network, const QString &address, const QString &configured)
{
    auto starts = recentStarts();
    starts << QVariantMap{{"a", address}, {"t", Clock::shared().now()}};
    auto &suite = AppGroup::defaults();
    suite.set(historyKey, starts.last(std::min(starts.size(), historyLength)));
    suite.set(lastKey, QVariantMap{{"e", entry}, {"n", network}, {"a", address}, {"p", configured}});
}

/// Empty when there is none.
QString preferredAddress(qint64 entry, const QString &network)
{
    const auto stored = AppGroup::defaults().get<QVariantMap>(preferredKey, {});
    const bool applies = stored["e"] == entry && stored["n"] == network && isYoungerThan(stored, preferredLifetime);
    return applies ? stored["a"].toString() : QString();
}

bool isFlapping(const QString &address)
{
    const auto isOnAddress = [&](const QVariant &start) {
        return start.toMap()["a"] == address && start.toMap()["t"].toDouble() <= Clock::shared().now();
    };
    return std::ranges::count_if(recentStarts(), isOnAddress) >= 2;
}

QString firstSteady(const QStringList &addresses)
{
    const auto steady = std::ranges::find_if_not(addresses, isFlapping);
    return steady == addresses.end() ? addresses.first() : *steady;
}

/// The addresses after `current`, then those before it.
QStringList followersOf(const QString &current, const QStringList &addresses)
{
    const auto at = addresses.indexOf(current);
    auto followers = at < 0 ? addresses : addresses.mid(at) + addresses.first(at);
    followers.removeAll(current);
    return followers;
}

QStringList liveRelays(const VPNEntriesBlock &block, qint64 entry)
{
    QStringList addresses;
    for (const auto &relay : block.relaysForNewConnect()) {
        if (!block.isRelayDead(relay, entry))
            addresses << relay.addr;
    }
    return addresses;
}

struct Move {
    QString address;
    QString reason;
};

std::optional<Move> decide(const VPNEntriesBlock &block, const VPNEntry &entry, const QString &current,
                           const QString &network)
{
    const auto relays = liveRelays(block, entry.id);
    const bool isRelayForced = block.relayForced.value_or(false);
    const bool isRelayMode = (block.relay(current) && !entry.literalAddresses().contains(current)) || isRelayForced;
    const bool isBlocked = block.isDirectBlocked(entry.id, network);
    if (network == "cellular" && isBlocked && !isRelayMode && !relays.isEmpty())
        return Move{firstSteady(relays), "cellular_blocked"};

    const auto direct = isBlocked || isRelayForced ? QStringList() : entry.literalAddresses();
    if (isFlapping(current)) {
        const auto others = followersOf(current, direct) + followersOf(current, relays);
        if (others.isEmpty())
            return std::nullopt;
        return Move{firstSteady(others), isRelayMode ? "relay_drops" : "addr_drops"};
    }

    const QString preferred = preferredAddress(entry.id, network);
    const auto relay = block.relay(preferred);
    const bool isDraining = relay && block.isRelayDraining(*relay) && block.hasUndrainedRelay(entry.id);
    if (preferred == current || isDraining || isFlapping(preferred) || !(direct + relays).contains(preferred))
        return std::nullopt;
    return Move{preferred, "remembered"};
}

void replaceItem(ConfigLink &link, const QString &name, const QString &value)
{
    if (const auto item = std::ranges::find(link.query, name, &ConfigLink::Item::first); item != link.query.end())
        item->second = value;
}

} // namespace

QString SystemStartRoute::networkKind()
{
    using enum NetworkInterface::Type;
    const auto &interfaces = Network::shared().path->interfaces;
    if (interfaces.isEmpty())
        return {};
    const auto type = interfaces.first().type;
    if (type == Cellular)
        return "cellular";
    return type == WiFi || type == Wired ? "wifi" : "";
}

SystemStartRoute::Decision SystemStartRoute::choose(const QString &config, bool appStarted, const QString &network)
{
    if (appStarted) {
        AppGroup::defaults().remove(preferredKey);
        return {config};
    }
    auto link = ConfigLink::parse(config);
    const auto number = TrustZuriruConfig::entryNumber(config);
    if (!link || !number || !VPNEntries::shared().enabled)
        return {config};
    const QString current = link->value("addrs").value_or("").split(',', Qt::SkipEmptyParts).value(0);
    const auto block = VPNEntries::shared().current();
    const auto entry = block ? block->entry(*number) : std::nullopt;
    if (!entry || current.isEmpty())
        return {config};

    const auto move = decide(*block, *entry, current, network);
    recordStart(*number, network, move ? move->address : current, current);
    if (!move)
        return {config, current};
    replaceItem(*link, "addrs", move->address);
    if (block->relay(move->address))
        replaceItem(*link, "protocol", "http2");
    return {link->text(), move->address, move->reason};
}

void SystemStartRoute::confirm(const QString &address, double startedAt)
{
    auto starts = recentStarts();
    if (std::ranges::any_of(starts, [&](const QVariant &start) { return start.toMap()["t"].toDouble() > startedAt; }))
        return;
    starts.removeIf([&](const QVariant &start) { return start.toMap()["a"] == address; });
    auto &suite = AppGroup::defaults();
    suite.set(historyKey, starts);

    const auto last = suite.get<QVariantMap>(lastKey, {});
    if (last["a"] != address || last["n"].toString().isEmpty())
        return;
    const auto preferred = suite.get<QVariantMap>(preferredKey, {});
    if (last["p"] != address)
        suite.set(preferredKey,
                  QVariantMap{{"e", last["e"]}, {"n", last["n"]}, {"a", address}, {"t", Clock::shared().now()}});
    else if (preferred["e"] == last["e"] && preferred["n"] == last["n"])
        suite.remove(preferredKey);
}
