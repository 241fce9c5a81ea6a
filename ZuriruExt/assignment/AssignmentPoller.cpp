#include "ZuriruExt/assignment/AssignmentPoller.h"

#include "Platform/texts/Format.h"
#include "TAVICore/brand/ServiceAccount.h"
#include "TAVICore/catalogue/VPNEntries.h"
#include "TAVICore/tunnel/ConfigLink.h"
#include "TAVICore/tunnel/DeadNode.h"
#include "TAVICore/tunnel/TunnelConfigFile.h"
#include "TAVICore/tunnel/TunnelRecords.h"
#include "ZuriruExt/assignment/AssignmentAsk.h"

namespace {

Seconds currentPollPeriod()
{
    return Seconds(isAssignmentLatchedOff() ? ClientPolicy::value("configRefetchSec")
                                            : ClientPolicy::value("assignmentPollSec"));
}

/// Devices that came up together don't ask together.
Seconds jittered(Seconds period)
{
    return period * (0.8 + QRandomGenerator::global()->bounded(0.4));
}

} // namespace

AssignmentPoller::AssignmentPoller(AssignmentHooks hooks) : hooks_(hooks), directReturn_(hooks)
{
    schedule(true);
}

void AssignmentPoller::schedule(bool firstPoll)
{
    period_ = currentPollPeriod();
    const auto interval = jittered(period_);
    const auto delay = firstPoll ? jittered(Seconds(ClientPolicy::value("assignmentFirstPollDelaySec"))) : interval;
    timer_ = Clock::shared().after(delay, [this, interval] {
        timer_ = Clock::shared().every(interval, [this] { tick(); });
        tick();
    });
    log(formatted(u"started (first in %ds, then every ~%ds)", int(delay.count()), int(interval.count())));
}

void AssignmentPoller::checkPeriod()
{
    const auto period = currentPollPeriod();
    if (std::chrono::abs(period - period_) <= 1s)
        return;
    log(formatted(u"period changed %ds → %ds", int(period_.count()), int(period.count())));
    schedule(false);
}

void AssignmentPoller::tick()
{
    if (poll_ && !poll_->isDone())
        return;
    const auto service = ZuriruRequests::ofSignedIn(
        {.directLimit = 15s, .idleLimit = 15s, .totalLimit = 25s, .fallBack = [this](auto line) { log(line); }});
    if (!service)
        log("no token in the shared keychain — skipping");
    else if (mayPoll())
        poll_ = tasks_.start(pollOnce(*service));
}

bool AssignmentPoller::mayPoll() const
{
    if (isTokenRejected())
        log("the server rejected the token — skipping this tick");
    else if (isServiceAccountConfig(appGroupZuriruConfig()))
        log("the service channel is up — not asking for an assignment");
    else if (ImportedSource::stored())
        log("the tunnel is on an imported source — not asking for an assignment");
    else if (VPNEntries::shared().enabled && VPNEntries::shared().current())
        log("an entry block is stored, so assignments come with the app's entry updates — skipping this tick");
    else
        return true;
    return false;
}

Task<> AssignmentPoller::pollOnce(ZuriruRequests service)
{
    raisedHashAtTickStart_ = AppliedNode::hash();
    const auto answer = co_await askAssignment(service, hooks_.log);
    if (answer.kind == AssignmentAnswer::failed)
        co_return log("/vpn/assignment did not answer — skipping this tick");
    if (answer.kind == AssignmentAnswer::unauthorized)
        co_return noteTokenRejected(hooks_.log);

    checkPeriod();
    const bool isMissing = answer.kind == AssignmentAnswer::missing;
    if (answer.refetchConfig)
        log("server asks to refetch (group=" + answer.group + ", reason=" + answer.reason + ")");
    else if (!isMissing)
        co_return log("assignment unchanged (group=" + answer.group + ")");
    co_await askConfig(service, answer.reconnect, isMissing);
}

Task<> AssignmentPoller::askConfig(ZuriruRequests service, std::optional<QString> reconnect, bool fromMissing)
{
    const auto reply = objectOf(co_await service.ask("/vpn/config"));
    if (!reply)
        co_return log("/vpn/config did not answer");
    if (ClientPolicy::absorb(reply->value("policy").toObject()) > 0) {
        log("absorbed policy from /vpn/config");
        checkPeriod();
    }
    if (fromMissing && !isMoved(*reply))
        co_return;

    const auto url = subscriptionUrlOf(*reply);
    if (!url)
        co_return log("no subscription url in /vpn/config");
    const auto list = co_await service.fetchList(*url);
    if (!list)
        co_return log("subscription fetch failed");
    const auto config = firstConfigLine(*list);
    if (!config)
        co_return log("subscription body had no trusttunnel:// line");
    if (co_await leadsToDeadNode(*config, appGroupZuriruConfig()))
        co_return log("the assigned node doesn't answer — staying here");
    applyAssignedConfig(*config, reconnect.value_or(reply->value("reconnect").toString()));
}

/// Without a verdict, only a move that shows in the reply is worth the list.
bool AssignmentPoller::isMoved(const QJsonObject &reply) const
{
    if (reply["locationChanged"].isObject())
        return true;
    const auto assigned = reply["assignment"]["group"].toString(reply["assignedGroup"].toString());
    const auto applied = AppliedNode::group();
    if (!reply["assignment"].isObject() || assigned.isEmpty() || applied.isEmpty() || assigned == applied)
        return false;
    log("state says " + assigned + ", we are on " + applied + " — applying");
    return true;
}

void AssignmentPoller::applyAssignedConfig(const QString &config, const QString &reconnect)
{
    const auto running = AppliedNode::hash();
    if (!running.isEmpty() && !raisedHashAtTickStart_.isEmpty() && running != raisedHashAtTickStart_)
        return log("late verdict: the tunnel was rebuilt on another config meanwhile — not writing the assignment");
    if (isServiceAccountConfig(appGroupZuriruConfig()))
        return log("on the service channel — not applying an assignment now");
    if (running == configHash(config))
        return log("assigned config is the one we are already running — nothing to do");

    PendingAssignment::store(config, "poll");
    if (reconnect != "now")
        return log("assignment stored, will be applied at the next tunnel start (reconnect=next)");
    if (const auto armed = OnDemandArmed::stored(); armed != true) {
        return log(
            formatted(u"reconnect=now REFUSED — on-demand is %s; treating it as reconnect=next so the assignment "
                      "applies at the next start instead of stranding the tunnel",
                      armed ? "disarmed" : "unknown"));
    }
    if (!ClientPolicy::takeServerReconnect(hooks_.log))
        return log("hourly budget spent — assignment stored, it will apply at the next tunnel start");
    log("server says reconnect=now — dropping the tunnel so on-demand raises it on the new node");
    PlannedTeardown::mark();
    hooks_.cancel();
}
