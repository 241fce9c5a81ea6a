#include "ZuriruExt/assignment/RecordAppliedNode.h"

#include "TAVICore/events/PendingEvents.h"
#include "TAVICore/tunnel/ConfigLink.h"
#include "TAVICore/widget/WidgetReloads.h"

void recordAppliedNode(const QString &config, const std::optional<PendingAssignment> &assignment, const QString &cause,
                       const ClientPolicy::Log &log)
{
    const auto host = configHost(config).value_or("");
    if (host.isEmpty())
        return;
    const auto before = AppliedNode::host();
    AppliedNode::setHash(configHash(config));
    AppliedNode::setGroup(mappedGroup(host));
    AppliedNode::setHost(host);
    AppliedNode::setPort(ConfigLink::parse(config).value_or(ConfigLink()).port);
    reloadAllTimelines();
    if (host == before)
        return;
    log("Applied node recorded: " + host + " (was " + (before.isEmpty() ? "none" : before) + ")");
    if (before.isEmpty())
        return;

    const auto reason = assignment ? assignment->source.value_or("poll") : cause;
    if (!assignment) {
        log("Node changed " + before + " → " + host
            + ", but this raise did not apply a server assignment — no move event (cause " + cause + ")");
    }
    if (!assignment || reason == "direct_return") {
        queueClientEvent({.key = "node_changed_local",
                          .reason = reason,
                          .detail = host,
                          .context = {{"from", before}, {"to", host}}});
    } else {
        const auto *key = reason == "evacuation" ? "replacement_applied" : "server_change_applied";
        queueClientEvent({.key = key, .reason = reason, .result = "moved", .detail = host});
    }
}
