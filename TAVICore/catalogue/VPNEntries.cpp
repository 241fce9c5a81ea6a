#include "TAVICore/catalogue/VPNEntries.h"

#include "Platform/defaults/Defaults.h"
#include "Platform/json/Json.h"
#include "Platform/keychain/Keychain.h"
#include "Platform/network/Network.h"
#include "Platform/time/Clock.h"
#include "Platform/values/Messages.h"
#include "Platform/world/World.h"
#include "TAVICore/brand/AppGroup.h"
#include "TAVICore/credentials/SharedAuthKeychain.h"

namespace {

constexpr auto blockKey = "vpnEntries.block";
constexpr auto listsAtKey = "vpnEntries.listsAt";
constexpr auto countryKey = "vpnEntries.country";
constexpr auto failedKey = "vpnEntries.failed";
constexpr auto directFailedKey = "vpnEntries.directFailedByNet";
constexpr auto failedH3Key = "vpnEntries.failedH3";
constexpr auto failedRelayKey = "vpnEntries.failedRelay";
constexpr auto failedOverRelayKey = "vpnEntries.failedOverRelay";
constexpr auto h3AttemptKey = "vpnEntries.h3Attempt";
constexpr auto relayAttemptKey = "vpnEntries.relayAttempt";
constexpr auto relayAttemptEntryKey = "vpnEntries.relayAttemptEntry";
constexpr auto goodAtKey = "vpnEntries.goodAt";
constexpr auto goodLogKey = "vpnEntries.goodLog";
constexpr auto goodPendingKey = "vpnEntries.goodPending";

constexpr auto failureWindow = 600s;
constexpr auto directFailureWindow = 1800s;

Defaults &store()
{
    return AppGroup::defaults();
}

bool isRecent(const QVariant &moment, Seconds window)
{
    const auto age = Clock::shared().ageOf(moment.toDouble());
    return age && *age < window;
}

/// Notes the moment of something, and forgets what is too old to matter.
QVariantMap stamped(QVariantMap moments, const QString &what, Seconds window)
{
    moments.removeIf([&](auto moment) { return !isRecent(moment.value(), window); });
    moments[what] = Clock::shared().now();
    return moments;
}

void unstamp(const char *key, const QString &what)
{
    store().update<QVariantMap>(key, [&](auto moments) {
        if (moments)
            moments->remove(what);
        return moments;
    });
}

void stamp(const char *key, const QString &what, Seconds window)
{
    store().update<QVariantMap>(
        key, [&](const auto &moments) { return stamped(moments.value_or(QVariantMap()), what, window); });
}

/// The moments within the window, by what they are of.
QHash<QString, double> recent(const QVariantMap &moments, Seconds window)
{
    QHash<QString, double> recent;
    for (auto moment = moments.begin(); moment != moments.end(); ++moment) {
        if (isRecent(*moment, window))
            recent.insert(moment.key(), moment->toDouble());
    }
    return recent;
}

VPNEntries::Times byId(const QHash<QString, double> &moments)
{
    VPNEntries::Times times;
    for (auto moment = moments.begin(); moment != moments.end(); ++moment) {
        bool isId = false;
        const qint64 id = moment.key().toLongLong(&isId);
        if (isId)
            times.insert(id, moment.value());
    }
    return times;
}

QSet<qint64> ids(const QHash<QString, double> &moments)
{
    const auto keys = byId(moments).keys();
    return {keys.begin(), keys.end()};
}

bool isIn(const VPNEntry &entry, const std::optional<QString> &group)
{
    return group && entry.group && entry.group->compare(*group, Qt::CaseInsensitive) == 0;
}

QString presentNetwork()
{
    const auto &interfaces = Network::shared().path->interfaces;
    return interfaces.value(0).type == NetworkInterface::Type::Cellular ? "mobile" : "wifi";
}

/// The stored block with what has changed for it, or the one that takes its place.
std::optional<VPNEntriesBlock> updated(std::optional<VPNEntriesBlock> block, const VPNEntriesUpdateResponse &update)
{
    if (update.unchanged.value_or(false)) {
        if (!block || update.v.value_or(block->v) != block->v)
            return std::nullopt;
        block->relayForced = update.relayForced ? update.relayForced : block->relayForced;
        block->quic = update.quic.value_or(block->quic);
    } else {
        if (!update.v || !update.entries || !update.order)
            return std::nullopt;
        block = {.v = *update.v,
                 .credentials = update.credentials,
                 .entries = *update.entries,
                 .order = *update.order,
                 .assigned = update.assigned,
                 .updatesPath = update.updatesPath,
                 .issuedAt = update.issuedAt,
                 .quic = update.quic.value_or(QList<qint64>()),
                 .relayForced = update.relayForced};
    }
    block->merge(update);
    return block;
}

} // namespace

JSON_FIELDS(VPNEntries::GoodLogItem, op, entryId, h3, net, at)

VPNEntries &VPNEntries::shared()
{
    return World::shared<VPNEntries>();
}

std::optional<VPNEntriesBlock> VPNEntries::storedBlock() const
{
    const auto stored = store().get<QByteArray>(blockKey, {});
    if (stored != known_) {
        known_ = stored;
        block_ = tryDecode<VPNEntriesBlock>(stored);
    }
    return block_;
}

std::optional<VPNEntriesBlock> VPNEntries::current() const
{
    auto block = storedBlock();
    if (!block)
        return std::nullopt;
    block->credentials =
        tryDecode<VPNEntriesCredentials>(Keychain::shared().read(SharedAuthKeychain::entriesCredentials()).secret);
    const bool isComplete =
        block->credentials && !block->credentials->username.isEmpty() && !block->credentials->password.isEmpty();
    return isComplete ? block : std::nullopt;
}

bool VPNEntries::save(const VPNEntriesBlock &block)
{
    if (block.credentials
        && Keychain::shared().save(SharedAuthKeychain::entriesCredentials(), encode(*block.credentials))
            != KeychainStatus::Done)
        return false;
    auto stored = block;
    stored.credentials.reset();
    store().set(blockKey, encode(stored));
    return true;
}

void VPNEntries::clear()
{
    Keychain::shared().remove(SharedAuthKeychain::entriesCredentials());
    store().transaction([] {
        for (const auto *key : {blockKey, listsAtKey, countryKey, failedKey, directFailedKey, failedH3Key,
                                failedRelayKey, failedOverRelayKey, h3AttemptKey, relayAttemptKey, relayAttemptEntryKey,
                                goodAtKey, goodLogKey, goodPendingKey})
            store().remove(key);
    });
}

std::optional<VPNEntriesUpdate> VPNEntries::apply(const QByteArray &reply, int status)
{
    const auto update = tryDecode<VPNEntriesUpdateResponse>(reply);
    if (!update)
        return std::nullopt;
    if (status / 100 == 2)
        return apply(*update);
    if (status == 403 && update->error == "zuriru_required")
        return VPNEntriesUpdate{VPNEntriesUpdate::zuriruRequired, {}};
    return std::nullopt;
}

std::optional<VPNEntriesUpdate> VPNEntries::apply(const VPNEntriesUpdateResponse &update)
{
    // The tunnel may be taking in a newer block at the same time.
    return store().transaction([&]() -> std::optional<VPNEntriesUpdate> {
        const auto block = updated(storedBlock(), update);
        if (!block || !save(*block))
            return std::nullopt;
        store().set(listsAtKey, Clock::shared().now());
        const auto kind = update.unchanged.value_or(false) ? VPNEntriesUpdate::unchanged : VPNEntriesUpdate::changed;
        return VPNEntriesUpdate{kind, update.reconnect};
    });
}

bool VPNEntries::apply(const VPNNetListsResponse &lists)
{
    if (lists.country)
        noteCountry(*lists.country);
    return store().transaction([&] {
        auto block = storedBlock();
        if (!block || !lists.success.value_or(true))
            return false;
        block->replace(lists);
        store().set(listsAtKey, Clock::shared().now());
        return save(*block);
    });
}

std::optional<double> VPNEntries::listsAge() const
{
    const auto age = Clock::shared().ageOf(store().get<double>(listsAtKey));
    return age ? std::optional(age->count()) : std::nullopt;
}

void VPNEntries::noteCountry(const QString &country)
{
    const QString code = country.trimmed().toUpper();
    const auto previous = store().get<QString>(countryKey);
    if (code.size() != 2 || code == previous)
        return;
    store().set(countryKey, code);
    if (previous)
        post(RegionChanged{code, *previous});
}

QList<VPNEntry> VPNEntries::attemptOrder(const VPNEntriesBlock &block, const std::optional<QString> &group,
                                         const Times &failedAt, bool manualPick, bool pickAllowed)
{
    auto entries = block.inOrder();
    entries.removeIf([&](const VPNEntry &entry) {
        return entry.manualOnly && !(isIn(entry, group) && (manualPick || pickAllowed));
    });
    std::ranges::stable_sort(
        entries, {}, [&](const VPNEntry &entry) { return std::pair(!isIn(entry, group), failedAt.value(entry.id)); });
    return entries;
}

QList<VPNEntry> VPNEntries::h3AttemptOrder(const VPNEntriesBlock &block, const std::optional<QString> &group,
                                           const QSet<qint64> &failedH3)
{
    auto entries = attemptOrder(block, group, {}, false, false);
    entries.removeIf([&](const VPNEntry &entry) { return !block.speaksH3(entry.id) || failedH3.contains(entry.id); });
    return entries;
}

int VPNEntries::pickExtraCount(const VPNEntriesBlock &block, const std::optional<QString> &group, bool pickAllowed)
{
    return int(std::ranges::count_if(
        block.entries, [&](const VPNEntry &entry) { return pickAllowed && entry.manualOnly && isIn(entry, group); }));
}

void VPNEntries::noteAttempt(std::optional<qint64> id, bool h3, const std::optional<VPNRelay> &relay)
{
    store().transaction([&] {
        store().set(h3AttemptKey, id && h3 ? QVariant(*id) : QVariant());
        store().set(relayAttemptKey, id && relay ? QVariant(relay->addr) : QVariant());
        store().set(relayAttemptEntryKey, id && relay ? QVariant(*id) : QVariant());
    });
}

void VPNEntries::markFailed(qint64 id, const std::optional<QString> &net)
{
    if (!Network::shared().path->isSatisfied())
        return;
    const QString key = QString::number(id);
    store().transaction([&] {
        stamp(failedKey, key, failureWindow);
        const auto relay = store().get<QString>(relayAttemptKey);
        if (relay && store().get<qint64>(relayAttemptEntryKey) == id) {
            stamp(failedRelayKey, *relay, failureWindow);
            stamp(failedOverRelayKey, key, failureWindow);
        } else if (store().get<qint64>(h3AttemptKey) == id) {
            stamp(failedH3Key, key, failureWindow);
        } else if (net) {
            store().update<QVariantMap>(directFailedKey, [&](const auto &nets) {
                auto changed = nets.value_or(QVariantMap());
                changed[*net] = stamped(changed[*net].toMap(), key, directFailureWindow);
                return changed;
            });
        }
    });
}

void VPNEntries::clearFailed(qint64 id)
{
    for (const auto *key : {failedKey, failedOverRelayKey})
        unstamp(key, QString::number(id));
}

void VPNEntries::forgetFailures(const QString &group)
{
    const auto entries = storedBlock().value_or(VPNEntriesBlock()).entries;
    const auto without = [&](QVariantMap moments) {
        for (const auto &entry : entries) {
            if (isIn(entry, group))
                moments.remove(QString::number(entry.id));
        }
        return moments;
    };
    store().transaction([&] {
        for (const auto *key : {failedKey, failedH3Key, failedOverRelayKey})
            store().set(key, without(store().get<QVariantMap>(key, {})));
        auto nets = store().get<QVariantMap>(directFailedKey, {});
        for (auto &moments : nets)
            moments = without(moments.toMap());
        store().set(directFailedKey, nets);
    });
}

VPNEntries::Times VPNEntries::recentlyFailedAt() const
{
    return byId(recent(store().get<QVariantMap>(failedKey, {}), failureWindow));
}

VPNEntries::Times VPNEntries::recentlyFailedOverRelay() const
{
    return byId(recent(store().get<QVariantMap>(failedOverRelayKey, {}), failureWindow));
}

VPNEntries::Times VPNEntries::recentlyDirectFailed(const QString &net) const
{
    return byId(recent(store().get<QVariantMap>(directFailedKey, {})[net].toMap(), directFailureWindow));
}

QSet<qint64> VPNEntries::recentlyFailedH3() const
{
    return ids(recent(store().get<QVariantMap>(failedH3Key, {}), failureWindow));
}

QSet<QString> VPNEntries::recentlyFailedRelay() const
{
    const auto relays = recent(store().get<QVariantMap>(failedRelayKey, {}), failureWindow).keys();
    return {relays.begin(), relays.end()};
}

QString VPNEntries::goodStepKey(qint64 id, const QString &address, bool h3)
{
    return QString("%1|%2|%3").arg(QString::number(id), address, h3 ? "h3" : "h2");
}

void VPNEntries::noteGoodCandidate(qint64 id, const QString &address, bool h3, const QString &net)
{
    store().set(goodPendingKey,
                QVariantMap{{"key", goodStepKey(id, address, h3)}, {"net", net}, {"at", Clock::shared().now()}});
}

void VPNEntries::confirmGood(const std::optional<QString> &runningKey, const std::optional<QString> &net)
{
    if (!runningKey)
        return;
    const QStringList parts = runningKey->split('|');

    // Enough for every entry that a person meets; the longest unconfirmed go.
    constexpr qsizetype mostSteps = 50;
    store().transaction([&] {
        const auto pending = store().get<QVariantMap>(goodPendingKey, {});
        const bool isPending = pending["key"] == *runningKey;
        // Application and tunnel both confirm the step that runs.
        if (isPending && isRecent(pending["confirmedAt"], 120s))
            return;
        // The later mark counts, and a walk doesn't learn when a relay has failed.
        unstamp(failedRelayKey, parts.value(1));
        const bool isCandidate = isPending && !pending.contains("confirmedAt");
        const QString label = net.value_or(isCandidate ? pending["net"].toString() : presentNetwork());
        store().update<QVariantMap>(goodAtKey, [&](const auto &nets) {
            auto changed = nets.value_or(QVariantMap());
            auto steps = stamped(changed[label].toMap(), *runningKey, Seconds::max());
            while (steps.size() > mostSteps)
                steps.erase(std::ranges::min_element(steps, {}, [](const QVariant &at) { return at.toDouble(); }));
            changed[label] = steps;
            return changed;
        });
        store().update<QByteArray>(goodLogKey, [&](const auto &log) {
            auto items = tryDecode<QList<GoodLogItem>>(log.value_or(QByteArray())).value_or(QList<GoodLogItem>());
            items << GoodLogItem{"good", parts.first().toLongLong(), parts.last() == "h3", label,
                                 Clock::shared().now()};
            return encode(items.last(std::min(items.size(), mostSteps)));
        });
        store().set(goodPendingKey,
                    QVariantMap{{"key", *runningKey}, {"net", label}, {"confirmedAt", Clock::shared().now()}});
    });
}

QHash<QString, double> VPNEntries::goodSavedAt(const QString &net) const
{
    return recent(store().get<QVariantMap>(goodAtKey, {})[net].toMap(), Seconds::max());
}

QList<VPNEntries::GoodLogItem> VPNEntries::drainGoodLog()
{
    return store().transaction([] {
        const auto log = store().get<QByteArray>(goodLogKey, {});
        store().remove(goodLogKey);
        return tryDecode<QList<GoodLogItem>>(log).value_or(QList<GoodLogItem>());
    });
}
