/*
 * Keeps the service's tuning numbers and two spending budgets in defaults that application and
 * tunnel share. Numbers are stored as they were sent and limited only when read, so the table's
 * bounds hold for whatever is stored. The reconnect budget is a list of times within a sliding
 * hour; the replacement budget is a count with the time of its last ask. Both take their caps from
 * the tuned numbers on each call, so a new cap applies at once.
 */
#include "TAVICore/policy/ClientPolicy.h"

#include "Platform/defaults/Defaults.h"
#include "Platform/process/Program.h"
#include "Platform/texts/Format.h"
#include "Platform/time/Clock.h"
#include "TAVICore/brand/AppGroup.h"
#include "TAVICore/events/PendingEvents.h"

#include <QJsonObject>

namespace {

constexpr auto absorbedAtKey = "vpnClientPolicyAbsorbedAt";
constexpr auto movesKey = "vpnServerReconnectsHour";
constexpr auto asksKey = "vpnReplacementAsksInChain";
constexpr auto askedAtKey = "vpnReplacementAsksAt";
constexpr auto exhaustionReportedKey = "vpnReplacementChainReported";

QString keyOf(const ClientPolicy::Spec &spec)
{
    return "policy." + QString::fromLatin1(spec.key.data(), qsizetype(spec.key.size()));
}

/// The times of the moves made; none when the list holds anything else.
QList<double> movesIn(const Defaults &defaults)
{
    QList<double> moves;
    for (const auto &move : defaults.get(movesKey, QVariantList())) {
        // One entry of another type voids the whole list, and the hour then counts as unused.
        if (move.typeId() != QMetaType::Double && move.typeId() != QMetaType::LongLong)
            return {};
        moves << move.toDouble();
    }
    return moves;
}

void store(Defaults &defaults, const QList<double> &moves)
{
    defaults.set(movesKey, QVariantList(moves.begin(), moves.end()));
}

} // namespace

double ClientPolicy::value(Knob knob)
{
    const auto &[key, def, lo, hi, guard] = knob.spec;
    const double stored = AppGroup::defaults().get(keyOf(knob.spec), def);
    // Clamping would let NaN through, and infinity would become a bound; both give the default
    // instead.
    if (!std::isfinite(stored))
        return def;
    // The range comes first, then the guard. "reconnectMaxAttempts" (default 5, range 1 to 10,
    // never higher): 8 stays 8 and is cut to 5, while 0 becomes 1. "cheapEndpointMissingStreak"
    // (default 2, never lower): 1 is raised to 2, and 4 stays.
    const double value = std::clamp(stored, lo, hi);
    switch (guard) {
    case Guard::noHigherThanDefault:
        return std::min(def, value);
    case Guard::noLowerThanDefault:
        return std::max(def, value);
    case Guard::none:
        return value;
    }
}

int ClientPolicy::absorb(const QJsonObject &policy)
{
    auto &defaults = AppGroup::defaults();
    return defaults.transaction([&] {
        int count = 0;
        // Goes through our table, not the reply: unknown names are ignored, and a number that the
        // reply leaves out keeps its stored value.
        for (const auto &spec : knobTable) {
            const auto sent = policy[QLatin1StringView(spec.key.data(), qsizetype(spec.key.size()))];
            if (!sent.isDouble() && !sent.isBool())
                continue;
            // A switch may come as true or false and is stored as 1 or 0.
            defaults.set(keyOf(spec), sent.isBool() ? double(sent.toBool()) : sent.toDouble());
            ++count;
        }
        if (count > 0)
            defaults.set(absorbedAtKey, Clock::shared().now());
        return count;
    });
}

std::optional<double> ClientPolicy::absorbedAt()
{
    const auto at = AppGroup::defaults().get<double>(absorbedAtKey);
    // An empty optional compares as less than 0, so a missing time and a zero both give none.
    return at > 0 ? at : std::nullopt;
}

static void tell(const ClientPolicy::Log &log, const QString &line)
{
    if (log)
        log(line);
}

bool ClientPolicy::takeServerReconnect(const Log &log)
{
    auto &defaults = AppGroup::defaults();
    // Reading, deciding and storing share one transaction, because application and tunnel spend
    // from the same budget.
    return defaults.transaction([&] {
        const double now = Clock::shared().now();
        auto moves = movesIn(defaults);
        // Times ahead of the clock go too; after the clock was set back they would otherwise fill
        // the budget for longer than an hour.
        moves.removeIf([now](double at) { return at > now || now - at >= 3600; });
        const int cap = count("reconnectsPerHourMax");
        // With a cap of 6, five recent moves allow a sixth. The next is refused until the oldest
        // is 3600 seconds old. A refusal isn't added to the list, so asking again doesn't prolong
        // the wait.
        const bool isAllowed = moves.size() < cap;
        if (isAllowed)
            moves << now;
        store(defaults, moves);
        tell(log,
             formatted(isAllowed ? u"ServerReconnectBudget: allowed (%d/%d in the last hour)"
                                 : u"ServerReconnectBudget: %d/%d moves off a working tunnel in the last hour — "
                                   "refusing this one",
                       moves.size(), cap));
        return isAllowed;
    });
}

void ClientPolicy::refundServerReconnect()
{
    auto &defaults = AppGroup::defaults();
    defaults.transaction([&] {
        auto moves = movesIn(defaults);
        const auto latest = std::ranges::max_element(moves);
        // An older move stays spent; an empty list has nothing to give back.
        if (latest == moves.end() || Clock::shared().now() - *latest >= 120)
            return;
        moves.erase(latest);
        store(defaults, moves);
    });
}

bool ClientPolicy::takeReplacementAsk(const Log &log)
{
    auto &defaults = AppGroup::defaults();
    return defaults.transaction([&] {
        const int cap = count("replacementAsksPerChain");
        const double window = value("replacementChainForgetSec");
        const double now = Clock::shared().now();
        const double askedAt = defaults.get(askedAtKey, 0.0);
        const double age = now - askedAt;
        int asks = defaults.get(asksKey, 0);
        // A series ends when its last granted ask is older than the window, or when that time is
        // missing or in the future. With a cap of 2 and a window of 1800, asks at 0 and 100 use it
        // up; at 500 it refuses and names 1400 seconds, and at 1901 a fresh series starts.
        if (asks > 0 && (askedAt <= 0 || age < 0 || age > window)) {
            const QString why = age < 0 ? "timestamp is in the future"
                : askedAt > 0           ? formatted(u"%ds old", qint64(age))
                                        : "no timestamp";
            tell(log, formatted(u"ReplacementChain: series expired (%s) — starting a fresh one", why));
            defaults.remove(exhaustionReportedKey);
            asks = 0;
        }
        if (asks < cap) {
            defaults.set(asksKey, asks + 1);
            // Only a granted ask moves this time. If refusals did too, steady retrying would keep
            // the series from ever expiring.
            defaults.set(askedAtKey, now);
            tell(log, formatted(u"ReplacementChain: asking for a replacement (%d/%d in this series)", asks + 1, cap));
            return true;
        }
        // The cap is at least 1, so a refusal implies an earlier ask that passed the expiry check:
        // `age` lies within the window and the wait isn't negative.
        tell(log,
             formatted(u"ReplacementChain: already asked %d/%d in this series; a new one starts %ds from now", asks,
                       cap, qint64(window - age)));
        // The flag keeps further refusals in the same series from queueing the event again.
        if (!defaults.get(exhaustionReportedKey, false)) {
            defaults.set(exhaustionReportedKey, true);
            queueClientEvent({.key = "replacement_chain_exhausted",
                              .context = {{"asks", QString::number(asks)},
                                          {"cap", QString::number(cap)},
                                          {"windowSec", QString::number(qint64(window))}}});
        }
        return false;
    });
}

void ClientPolicy::refundReplacementAsk()
{
    auto &defaults = AppGroup::defaults();
    defaults.transaction([&] {
        const int asks = defaults.get(asksKey, 0);
        if (asks < 1)
            return;
        defaults.set(asksKey, asks - 1);
        // With asks left, the time stays and the window still runs from the latest one. With none
        // left, there is no series to date.
        if (asks == 1)
            defaults.remove(askedAtKey);
    });
}

void ClientPolicy::resetReplacementChain()
{
    auto &defaults = AppGroup::defaults();
    defaults.transaction([&] {
        defaults.remove(asksKey);
        defaults.remove(askedAtKey);
        defaults.remove(exhaustionReportedKey);
    });
}

void ClientPolicy::forgetBudgets()
{
    // Tuned numbers and the time they were absorbed stay, as they aren't part of the budgets.
    AppGroup::defaults().removeAll({asksKey, askedAtKey, exhaustionReportedKey, movesKey});
}

QString ClientPolicy::sourceTag()
{
    return Program::shared().isExtension ? "extension" : "app";
}
