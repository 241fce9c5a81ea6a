#include "ZuriruExt/assignment/AssignmentAsk.h"

#include "Platform/defaults/Defaults.h"
#include "Platform/texts/Format.h"
#include "TAVICore/brand/AppGroup.h"
#include "TAVICore/events/PendingEvents.h"
#include "TAVICore/tunnel/TunnelRecords.h"

namespace {

constexpr auto streakKey = "vpnAssignmentEndpointMissing404s";
constexpr auto latchKey = "vpnAssignmentEndpointMissingUntil";
constexpr auto rejectedUntilKey = "vpnAssignmentTokenRejectedUntil";
constexpr Seconds tokenBackOff = 30min;

/// An end that lies further ahead than any pause lasts was set by a clock that ran ahead.
bool isPaused(const char *untilKey, Seconds longest)
{
    const Seconds left(AppGroup::defaults().get(untilKey, 0.0) - Clock::shared().now());
    return left > 0s && left <= longest + 1min;
}

void noteAssignmentMissing(const ClientPolicy::Log &log)
{
    auto &defaults = AppGroup::defaults();
    const int streak = defaults.get(streakKey, 0) + 1;
    if (streak < ClientPolicy::count("cheapEndpointMissingStreak")) {
        defaults.set(streakKey, streak);
        return log("askAssignment: /vpn/assignment answered 404 once — treating as a blip, not latching");
    }
    const double latch = ClientPolicy::value("cheapEndpointMissingLatchSec");
    defaults.set(latchKey, Clock::shared().now() + latch);
    defaults.remove(streakKey);
    log(formatted(u"askAssignment: /vpn/assignment missing %dx in a row — falling back to /vpn/config for %dmin; "
                  "streak reset",
                  streak, int(latch / 60)));
}

void takeIn(const QJsonObject &reply, const QString &applied, const ClientPolicy::Log &log)
{
    AppGroup::defaults().remove(streakKey);
    if (const int count = ClientPolicy::absorb(reply["policy"].toObject()); count > 0)
        log(formatted(u"AssignmentPoller: absorbed %d policy value(s) from /vpn/assignment", count));
    // Only hosts have dots in their names.
    if (const auto group = reply["appliedGroup"].toString(); applied.contains('.') && !group.isEmpty()) {
        HostGroupMap::merge({{applied, group}});
        if (AppliedNode::group() == applied)
            AppliedNode::setGroup(group);
        log("AssignmentPoller: server mapped " + applied + " → " + group + ", remembered");
    }
    ServerLocationsVersion::remember(reply["locationsVersion"].toString());
}

} // namespace

Task<AssignmentAnswer> askAssignment(ZuriruRequests service, ClientPolicy::Log log)
{
    if (isAssignmentLatchedOff())
        co_return {AssignmentAnswer::missing};
    const auto applied = AppliedNode::group();
    const auto path = assignmentPath({{"applied", applied}, {"appliedHost", AppliedNode::host()}});
    const auto response = co_await service.ask(path);
    const int status = response ? response->status : 0;
    if (status == 401 || status == 403)
        co_return {AssignmentAnswer::unauthorized};
    if (status == 404 || status == 501) {
        noteAssignmentMissing(log);
        co_return {AssignmentAnswer::missing};
    }
    const auto reply = objectOf(response);
    if (!reply)
        co_return {AssignmentAnswer::failed};

    takeIn(*reply, applied, log);
    const auto reconnect = reply->value("reconnect");
    co_return {.kind = AssignmentAnswer::verdict,
               .group = reply->value("group").toString("-"),
               .refetchConfig = reply->value("refetchConfig").toBool(),
               .reconnect = reconnect.isString() ? std::optional(reconnect.toString()) : std::nullopt,
               .reason = reply->value("reason").toString("-")};
}

bool isAssignmentLatchedOff()
{
    return isPaused(latchKey, Seconds(ClientPolicy::Knob("cheapEndpointMissingLatchSec").spec.def));
}

void noteTokenRejected(const ClientPolicy::Log &log)
{
    const double now = Clock::shared().now();
    AppGroup::defaults().set("vpnAssignmentTokenRejectedAt", now);
    AppGroup::defaults().set(rejectedUntilKey, now + tokenBackOff.count());
    queueClientEvent({.key = "assignment_poll", .reason = "poll", .result = "unauthorized"});
    log("AssignmentPoller: server rejected the token (401/403) — backing off for 30 min, the app is asked to "
        "refresh it");
}

bool isTokenRejected()
{
    return isPaused(rejectedUntilKey, tokenBackOff);
}
