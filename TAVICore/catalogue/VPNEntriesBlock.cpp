/*
 * Moves the block of entries and its parts to and from JSON, finds entries and relays in it, tells
 * which ways to an entry are closed, and takes in newer lists. A reply's network lists enter a
 * block through merge(), on which replace() is built. The queries compute each answer from the
 * block's current fields, so merged lists count from the next call on.
 */
#include "TAVICore/catalogue/VPNEntriesBlock.h"

#include "Platform/json/Json.h"
#include "Platform/network/Address.h"

JSON_FIELDS(VPNRelay, id, addr)
JSON_FIELDS(VPNEntriesCredentials, username, password)
JSON_FIELDS(VPNNetLists, relays, directBlocked, directBlockedByNet, relayDead, relayDrain)

void VPNEntry::fields(JsonFields &json)
{
    json(NAMED(id, group, name, addresses, location, countryCode, flag));
    json.defaulted(NAMED(port, hasIpv6, manualOnly));
}

void VPNEntriesBlock::fields(JsonFields &json)
{
    json(NAMED(v, credentials, entries, order, assigned, relayForced));
    json.defaulted(NAMED(updatesPath, issuedAt, relays, directBlocked, directBlockedByNet, relayDead, relayDrain));
    json.lenient(NAMED(quic));
}

void VPNEntriesUpdateResponse::fields(JsonFields &json)
{
    // The lists lie in the same JSON object as the reply's own fields, not in one nested within
    // it.
    VPNNetLists::fields(json);
    json(NAMED(success, unchanged, v, credentials, entries, order, assigned, relayForced, reconnect, error));
    json.defaulted(NAMED(updatesPath, issuedAt));
    json.lenient(NAMED(quic));
}

void VPNNetListsResponse::fields(JsonFields &json)
{
    VPNNetLists::fields(json);
    json(NAMED(success, country));
}

QStringList VPNEntry::literalAddresses() const
{
    auto literal = addresses;
    // What parseSocketAddress() can't read, such as a host name, is dropped; the rest keeps its
    // order.
    literal.removeIf([](const QString &address) { return !parseSocketAddress(address); });
    return literal;
}

std::optional<VPNEntry> VPNEntriesBlock::entry(qint64 id) const
{
    const auto found = std::ranges::find(entries, id, &VPNEntry::id);
    return found == entries.end() ? std::nullopt : std::optional(*found);
}

QList<VPNEntry> VPNEntriesBlock::inOrder() const
{
    // Gives each id the place where it first stands in `order`: [7, 3, 7] puts 7 at 0 and 3 at 1,
    // and the second 7 changes nothing.
    QHash<qint64, qsizetype> places;
    for (const qint64 id : order)
        places.insert(id, places.value(id, places.size()));
    auto sorted = entries;
    // An entry that `order` lacks gets order.size(), which is past every place, and the stable
    // sort keeps such entries as they stood among themselves.
    std::ranges::stable_sort(sorted, {}, [&](const VPNEntry &entry) { return places.value(entry.id, order.size()); });
    return sorted;
}

std::optional<VPNRelay> VPNEntriesBlock::relay(const QString &address) const
{
    const auto found = std::ranges::find(relays, address, &VPNRelay::addr);
    return found == relays.end() ? std::nullopt : std::optional(*found);
}

QList<VPNRelay> VPNEntriesBlock::relaysForNewConnect() const
{
    auto sorted = relays;
    // Draining relays move to the end but stay usable: relays 1, 2, 3 with relayDrain [1] give 2,
    // 3, 1.
    std::ranges::stable_partition(sorted, [this](const VPNRelay &relay) { return !isRelayDraining(relay); });
    return sorted;
}

bool VPNEntriesBlock::isRelayDead(const VPNRelay &relay, qint64 entryId) const
{
    // The keys are ids written as text, as JSON has no other keys. A relay without a list counts
    // as reaching every entry.
    return relayDead.value(QString::number(relay.id)).contains(entryId);
}

bool VPNEntriesBlock::hasUndrainedRelay(qint64 entryId) const
{
    return std::ranges::any_of(
        relays, [&](const VPNRelay &relay) { return !isRelayDraining(relay) && !isRelayDead(relay, entryId); });
}

VPNEntriesBlock::DirectBlocked VPNEntriesBlock::directBlockedList(const QString &net) const
{
    // A network's own list hides the general one even when it is empty. With directBlocked [4] and
    // an empty list for "wifi", "wifi" yields no ids and no source, while a network without a list
    // yields 4 from "all".
    const bool isOwn = directBlockedByNet.contains(net);
    const auto ids = isOwn ? directBlockedByNet.value(net) : directBlocked;
    if (ids.isEmpty())
        return {};
    return {{ids.begin(), ids.end()}, isOwn ? net : "all"};
}

bool VPNEntriesBlock::isDirectBlocked(qint64 entryId, const QString &net) const
{
    return !relayForced.value_or(false) && directBlockedByNet.value(net, directBlocked).contains(entryId);
}

void VPNEntriesBlock::merge(const VPNNetLists &lists)
{
    // Absent and empty differ: an absent list leaves the old one, an empty one clears it.
    relays = lists.relays.value_or(relays);
    directBlocked = lists.directBlocked.value_or(directBlocked);
    directBlockedByNet = lists.directBlockedByNet.value_or(directBlockedByNet);
    relayDead = lists.relayDead.value_or(relayDead);
    relayDrain = lists.relayDrain.value_or(relayDrain);
}

void VPNEntriesBlock::replace(const VPNNetLists &lists)
{
    // Empties all five lists first, so that those absent from `lists` stay empty after the second
    // merge. In the other order the new lists would be wiped.
    merge({.relays = QList<VPNRelay>(),
           .directBlocked = QList<qint64>(),
           .directBlockedByNet = QMap<QString, QList<qint64>>(),
           .relayDead = QMap<QString, QList<qint64>>(),
           .relayDrain = QList<qint64>()});
    merge(lists);
}
