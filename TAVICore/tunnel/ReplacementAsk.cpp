#include "TAVICore/tunnel/ReplacementAsk.h"

#include "TAVICore/catalogue/VPNEntries.h"
#include "TAVICore/events/PendingEvents.h"
#include "TAVICore/tunnel/ConfigLink.h"
#include "TAVICore/tunnel/TunnelRecords.h"
#include "TAVICore/tunnel/ZuriruFailRecord.h"
#include "TAVICore/tunnel/ZuriruRequests.h"

namespace {

/// One ask, from the report of the failed node to the stored replacement.
struct Ask {
    ZuriruRequests service;
    QString failedConfig;
    ClientPolicy::Log sink;
    QString failedHost = configHost(failedConfig).value_or("").toLower();
    QString appliedGroup = failedHost.isEmpty() ? AppliedNode::group() : mappedGroup(failedHost);

    Task<Replacement> run() const;
    Task<Replacement> moveTo(QString group) const;
    Task<std::optional<QString>> fetchSubscriptionConfig() const;
    QString failureReason() const;
    bool isVerdict(const std::optional<QString> &status) const;

    void log(const QString &line) const { sink("askReplacement: " + line); }
};

void queueEvent(const QString &key, const QString &result, QMap<QString, QString> context = {})
{
    context.removeIf([](QMap<QString, QString>::iterator fact) { return fact->isEmpty(); });
    queueClientEvent({.key = key, .reason = ClientPolicy::sourceTag(), .result = result, .context = context});
}

Replacement accept(const QString &config)
{
    PendingAssignment::store(config, "evacuation");
    return {config, true};
}

QString replacementGroupOf(const QJsonObject &reply)
{
    return reply["replacementInfo"]["group"].toString(
        reply["replacement"]["group"].toString(reply["replacement"].toString()));
}

Task<Replacement> Ask::run() const
{
    const auto path = assignmentPath({{"nodeUnreachable", "1"},
                                      {"applied", appliedGroup},
                                      {"appliedHost", failedHost},
                                      {"reason", failureReason()}});
    queueEvent("replacement_requested", {}, {{"applied", appliedGroup}, {"reason", "node_unreachable"}});
    const auto reply = objectOf(co_await service.ask(path));
    if (!reply) {
        log("server did not answer — nothing to switch to");
        queueEvent("replacement_answer", "no_answer");
        co_return {};
    }
    if (const auto config = reply->value("config").toString(); !config.isEmpty() && config != failedConfig) {
        log("server handed a replacement config");
        co_return accept(config);
    }

    const auto named = reply->value("replacementStatus");
    const auto status = named.isString() ? std::optional(named.toString().trimmed().toLower()) : std::nullopt;
    const bool hasVerdict = isVerdict(status);
    if (const auto group = replacementGroupOf(*reply); !group.isEmpty() && group != appliedGroup)
        co_return co_await moveTo(group);
    log("server names no usable replacement (status=" + status.value_or("absent") + ") — nothing to switch to");
    queueEvent("replacement_answer", status.value_or("not_checked"));
    co_return {.hasVerdict = hasVerdict};
}

Task<Replacement> Ask::moveTo(QString group) const
{
    log("server moved us to " + group + " — fetching its config");
    const auto config = co_await fetchSubscriptionConfig();
    if (!config) {
        log("server named " + group + " as the replacement, but its config did not come — the ask is given back");
        queueEvent("replacement_answer", "config_fetch_failed", {{"from", appliedGroup}});
        co_return {};
    }
    if (!failedConfig.isEmpty() && configHash(*config) == configHash(failedConfig)) {
        log("server returned the config we failed on — there is no replacement");
        queueEvent("replacement_answer", "same_node", {{"from", appliedGroup}});
        co_return {.hasVerdict = true};
    }
    queueEvent("replacement_answer", "given", {{"to", group}, {"from", appliedGroup}});
    co_return accept(*config);
}

Task<std::optional<QString>> Ask::fetchSubscriptionConfig() const
{
    const auto url = subscriptionUrlOf(objectOf(co_await service.ask("/vpn/config")).value_or(QJsonObject()));
    if (!url) {
        log("/vpn/config gave no subscription url");
        co_return std::nullopt;
    }
    const auto list = co_await service.fetchList(*url);
    if (!list)
        log("subscription fetch failed");
    co_return firstConfigLine(list.value_or(""));
}

QString Ask::failureReason() const
{
    const auto failure = ZuriruFailRecord::last();
    if (!failure || failure->reason != "config_unparsed" || Clock::shared().ageOf(failure->at).value_or(120s) >= 120s)
        return {};
    log("last failure is config_unparsed — reason=parse_config_failed");
    return "parse_config_failed";
}

bool Ask::isVerdict(const std::optional<QString> &status) const
{
    if (status == "given" || status == "not_needed" || status == "none_found")
        return true;
    if (status && status != "not_checked")
        log("UNKNOWN replacementStatus '" + *status + "' — treating as no verdict");
    return false;
}

} // namespace

Task<Replacement> askReplacement(QString failedConfig, ClientPolicy::Log log)
{
    if (const auto &entries = VPNEntries::shared(); entries.enabled && entries.current()) {
        log("askReplacement: an entry block is stored, and its entries take over — not asking /vpn/assignment");
        co_return {};
    }
    if (ImportedSource::stored()) {
        log("askReplacement: the tunnel is on an imported source, which the account's nodes don't replace");
        co_return {};
    }
    const auto service = ZuriruRequests::ofSignedIn();
    if (!service) {
        log("askReplacement: no token — cannot ask");
        co_return {};
    }
    const Ask ask{*service, failedConfig, log};
    co_return co_await ask.run();
}
