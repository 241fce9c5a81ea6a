#include "TAVIONE/connection/reports/ConnectReporter.h"

#include "Platform/json/Json.h"
#include "Platform/process/Program.h"
#include "TAVICore/catalogue/VPNEntries.h"
#include "TAVICore/diagnosis/DiagnosticsAPI.h"
#include "TAVICore/events/ClientEventQueue.h"
#include "TAVICore/log/AppLogger.h"
#include "TAVICore/tunnel/PhaseProbe.h"
#include "TAVICore/tunnel/StartMarks.h"
#include "TAVICore/tunnel/TunnelRecords.h"
#include "TAVICore/tunnel/ZuriruConnectResult.h"
#include "TAVICore/tunnel/ZuriruEntryRecord.h"
#include "TAVICore/tunnel/ZuriruFailRecord.h"
#include "TAVICore/tunnel/ZuriruLifeRecord.h"
#include "TAVIONE/connection/VPNManager.h"
#include "TAVIONE/connection/channel/ServiceChannel.h"
#include "TAVIONE/connection/entries/EntryChooser.h"
#include "TAVIONE/connection/flow/ConnectFlow.h"
#include "TAVIONE/connection/location/VPNLocationService.h"
#include "TAVIONE/connection/profile/TunnelProfile.h"
#include "TAVIONE/connection/recovery/TunnelRecovery.h"
#include "TAVIONE/connection/reports/ConnectionAnalytics.h"
#include "TAVIONE/connection/reports/Facts.h"
#include "TAVIONE/connection/reports/XrayMemoryRecord.h"
#include "TAVIONE/connection/traffic/TrafficWatch.h"
#include "TAVIONE/network/NetworkInfo.h"

using Cut = ConnectBurst::Cut;

static void track(ClientEventQueue::Event event)
{
    ClientEventQueue::shared().track(std::move(event));
}

static std::optional<QString> unlessEmpty(const QString &text)
{
    return text.isEmpty() ? std::nullopt : std::optional(text);
}

// The series.

static void reportGoodEntries()
{
    for (const auto &item : VPNEntries::shared().drainGoodLog()) {
        track({.event = "entry_good",
               .state = item.op,
               .context = {{"entryId", item.entryId}, {"transport", item.h3 ? "h3" : "h2"}, {"net", item.net}},
               .clientTs = std::llround(item.at * 1000)});
    }
}

void ConnectReporter::beginConnectSeries()
{
    auto &series = manager_.recovery().burst.series;
    const Seconds now = Clock::shared().uptime();
    if (series && manager_.status.get() != VPNStatus::connecting && now - series->startedAt > 60s)
        finishConnectSeries("stopped", "superseded");
    if (series)
        return;
    reportGoodEntries();
    series = {QUuid::createUuid().toString(QUuid::WithoutBraces).toUpper(), now, NetworkInfo::shared().lastingKind()};
    seriesEcho_.stop();
    ClientEventQueue::shared().seriesId = series->id;
}

void ConnectReporter::finishConnectSeries(const QString &result, const std::optional<QString> &reason)
{
    const auto series = std::exchange(manager_.recovery().burst.series, {});
    if (!series)
        return;
    const auto &entries = manager_.entries();
    auto facts = NetworkInfo::facts();
    overlay(facts,
            {{"net", series->net},
             {"totalMs", wholeMs(Clock::shared().uptime() - series->startedAt)},
             {"steps", series->steps},
             {"ceilingHit", series->hasHitCeiling()},
             {"tier", entries.lastConnectStepFields()["tier"]}});
    if (series->offline > 0s)
        facts["offlineMs"] = wholeMs(series->offline);
    if (const auto &walk = entries.entryWalk()) {
        overlay(facts, {{"planSteps", qint64(walk->plan().size())}, {"blockedBy", toJson(walk->blockedBy)}});
        if (entries.lastConnectRelay() || walk->relayDrainSkipped > 0)
            facts["relayDrainSkipped"] = walk->relayDrainSkipped;
    }
    track({.event = "connect_series", .reason = reason, .result = result, .context = facts});
    reportGoodEntries();
    // The events of the next moments still belong to the series.
    seriesEcho_ = Clock::shared().after(3s, [] { ClientEventQueue::shared().seriesId.reset(); });
}

// Results.

QString ConnectReporter::connectTrigger() const
{
    return manager_.recovery().drops.isAutoReconnectInProgress ? "reconnect" : manager_.flow().connectTriggerHint;
}

/// Adds what is known of the entry that the latest start took.
void ConnectReporter::addEntryFacts(QJsonObject &facts) const
{
    fillGaps(facts, ZuriruEntryRecord::lastEntryFacts());
    fillGaps(facts, manager_.entries().lastConnectEntryFields());
}

void ConnectReporter::reportConnectResult(const Result &result)
{
    auto facts = NetworkInfo::connectFacts();
    overlay(facts, {{"seconds", toTenths(result.seconds.count())}, {"source", "app"}});
    overlay(facts, result.fields);
    addEntryFacts(facts);
    fillGaps(facts, manager_.traffic().lastTrafficCheckFields);
    const auto &walk = manager_.entries().entryWalk();
    if (result.result != "failed" && facts.contains("relayId"))
        fillGaps(facts, {{"relayPhase", result.result == "usable" ? "ok" : "first_byte"}});
    if (result.result == "failed" && facts.contains("route") && walk && walk->exhausted())
        facts["route"] = "failed";
    fillGaps(facts, {{"attemptHost", toJson(manager_.entries().node.lastAppliedZuriruHost())}});
    overlay(facts, {{"configSource", toJson(StartMarks::configSource())}});
    track({.event = "vpn_connect_result",
           .reason = result.reason,
           .state = result.trigger,
           .result = result.result,
           .detail = unlessEmpty(result.host),
           .context = facts});
    AppLogger::vpn.info("vpn_connect_result: %s in %.1fs via %s (%s)", result.result, result.seconds.count(),
                        result.host, result.trigger);
}

void ConnectReporter::reportExtensionConnectResult()
{
    const auto result = ZuriruConnectResult::take();
    if (!result)
        return;
    auto facts = NetworkInfo::connectFacts();
    overlay(facts,
            {{"seconds", toTenths(result->seconds)},
             {"source", "extension"},
             {"inBytes", toJson(result->inBytes)},
             {"outBytes", toJson(result->outBytes)},
             {"configSource", toJson(StartMarks::configSource())}});
    fillGaps(facts, ZuriruEntryRecord::entryFacts(result->entry));
    if (result->at > 0)
        facts["ageSec"] = qint64(Clock::shared().now() - result->at);
    track({.event = "vpn_connect_result",
           .reason = result->reason,
           .state = "auto",
           .result = result->result,
           .detail = unlessEmpty(result->host),
           .context = facts});
    AppLogger::vpn.info("vpn_connect_result from the extension: %s via %s", result->result, result->host);
}

void ConnectReporter::reportConnectOutcome(std::optional<Task<TrafficCheck>> check)
{
    auto facts = NetworkInfo::facts();
    auto entry = manager_.entries().lastConnectEntryFields();
    if (const auto &series = manager_.recovery().burst.series) {
        facts["net"] = series->net;
        entry["seriesId"] = series->id;
    }
    const QString credential = manager_.channel().isOnBundledServiceAccount() ? "bundle_k3" : "personal";
    tasks_.start([=]() mutable -> Task<> {
        co_await ZuriruEntryRecord::waitForEntryProbe();
        if (check)
            fillGaps(entry, (co_await *check).fields());
        if (entry.contains("relayId") && entry.contains("trafficCheck"))
            entry["relayPhase"] = entry["trafficCheck"] == "ok" ? "ok" : "first_byte";
        fillGaps(facts, ZuriruEntryRecord::lastEntryFacts());
        fillGaps(facts, entry);
        track({.event = "connect_outcome", .detail = credential, .context = facts});
    });
}

void ConnectReporter::noteConnectedRoute()
{
    auto facts = NetworkInfo::facts();
    addEntryFacts(facts);
    const QString route = facts.contains("relayId") ? "via_ru" : "direct";
    if (const auto before = std::exchange(lastConnectedRoute_, route); before && before != route)
        track({.event = "node_changed_local", .state = before, .result = route, .context = facts});
}

// Failures.

static QString failureReason(const std::optional<Cut> &cut, const std::optional<ZuriruFailRecord> &record,
                             bool isOfThisAttempt)
{
    static const QHash<QString, QString> connectCutReasons{{"stuck_connecting", "timeout"},
                                                           {"dead_location", "node_dead"},
                                                           {"account_switched", "account_changed"},
                                                           {"permission_missing", "permission_missing"}};
    if (cut && !isOfThisAttempt) {
        if (cut->by == Cut::user)
            return "cancelled_by_user";
        if (const auto reason = connectCutReasons.find(cut->why.value_or("")); reason != connectCutReasons.end())
            return *reason;
    }
    return record ? unlessEmpty(record->reason).value_or("unknown") : "none_recorded";
}

/// Gives the domain and code of what ended the last tunnel, or "none".
QString ConnectReporter::systemError() const
{
    const auto *connection = manager_.profile().connection();
    const auto error = connection ? connection->lastError() : std::nullopt;
    return error ? error->domain + ':' + QString::number(error->code) : "none";
}

void ConnectReporter::reportConnectFailed(const QString &endedAs)
{
    auto &burst = manager_.recovery().burst;
    const auto record = burst.failRecord();
    const bool isOfThisAttempt = record && record->at >= burst.attemptStartedAt;
    const QString stage = record && !record->stage.isEmpty() ? record->stage : "zuriru";

    Result result{.result = "failed",
                  .reason = failureReason(burst.cut, record, isOfThisAttempt),
                  .fields = {{"stage", stage}, {"endedAs", endedAs}, {"cutBy", "none"}},
                  .host = AppliedNode::host(),
                  .trigger = connectTrigger()};
    if (const auto &cut = burst.cut) {
        overlay(result.fields,
                {{"cutBy", cut->by == Cut::user ? "user" : "app"},
                 {"cutWhy", toJson(cut->why)},
                 {"cutAt", toJson(cut->at)}});
    } else if (!isOfThisAttempt && manager_.profile().connection()) {
        result.fields["sysErr"] = systemError();
    }
    auto facts = NetworkInfo::facts();
    overlay(facts, {{"reason", *result.reason}, {"attempt", burst.connectAttemptNumber}});
    if (record) {
        overlay(result.fields, {{"errorText", toJson(unlessEmpty(record->text))}});
        overlay(
            facts,
            {{"reasonAgeSec", qint64(Clock::shared().now() - record->at)}, {"frameworkMs", toJson(record->innerMs)}});
    }
    if (const auto startedAt = std::exchange(burst.attemptStartedAt, {})) {
        result.seconds = Seconds(std::max(0.0, Clock::shared().now() - *startedAt));
        facts["elapsedMs"] = wholeMs(result.seconds);
    }
    overlay(facts, result.fields);
    addEntryFacts(facts);
    for (const auto *key : {"route", "relayId", "relayAddr", "entryProbe"})
        result.fields.insert(key, facts.value(key));
    result.fields.insert("attemptHost", toJson(manager_.entries().node.lastAppliedZuriruHost()));

    manager_.traffic().firstByte.cancel();
    if (const auto relay = manager_.entries().lastConnectRelay(); relay && !burst.isCutBy(Cut::user))
        reportAfterRelayProbe(relay->addr, facts, result);
    else
        reportFailedConnectOutcome(facts, result);
    AppLogger::vpn.error("connect failed — reason=%s stage=%s net=%s", *result.reason, stage, NetworkInfo::kind());
}

void ConnectReporter::reportAfterRelayProbe(const QString &relay, QJsonObject facts, Result result)
{
    // The entry is noted now: by the end of the probe, the next attempt has taken another.
    addEntryFacts(result.fields);
    const auto probe = PhaseProbe::relayPhases(relay, manager_.entries().lastConnectRelaySNI(), *result.reason);
    tasks_.start([=, this, attempt = manager_.recovery().burst.connectAttemptNumber]() mutable -> Task<> {
        const auto phases = co_await probe;
        if (manager_.recovery().burst.connectAttemptNumber == attempt)
            lastRelayPhaseFields = phases;
        overlay(facts, phases);
        overlay(result.fields, phases);
        reportFailedConnectOutcome(facts, result);
    });
}

void ConnectReporter::reportFailedConnectOutcome(const QJsonObject &facts, const Result &result)
{
    track({.event = "connect_outcome", .detail = "failed", .context = facts});
    reportConnectResult(result);
}

void ConnectReporter::reportConnectNotice(const QString &kind, const QString &reason, std::optional<qint64> waitMs)
{
    auto facts = NetworkInfo::facts();
    fillGaps(facts, manager_.entries().lastConnectEntryFields());
    fillGaps(facts, lastRelayPhaseFields);
    overlay(facts,
            {{"waitedMs", toJson(waitMs)},
             {"location", VPNLocationService::shared().explicitSelection().value_or("auto")}});
    track({.event = "connect_notice_shown", .reason = reason, .detail = kind, .context = facts});
}

void ConnectReporter::reportFailover(const QString &result, const std::optional<QString> &detail, QJsonObject facts)
{
    fillGaps(facts, NetworkInfo::facts());
    track({.event = "endpoint_failover", .result = result, .detail = detail, .context = facts});
}

void ConnectReporter::trackPermissionDenied(const QString &errorCode)
{
    ConnectionAnalytics::shared().trackPermissionDenied(errorCode);
    sendVpnFailureReport("permission_denied", {}, errorCode);
}

void ConnectReporter::trackConnectFailure(const QString &reason, const QString &errorCode)
{
    ConnectionAnalytics::shared().trackConnectFailure(reason, errorCode);
    sendVpnFailureReport("connect_failed", reason, errorCode);
}

void ConnectReporter::sendVpnFailureReport(const QString &type, const std::optional<QString> &reason,
                                           const QString &errorCode)
{
    const auto &server = manager_.selectedServer.get();
    const VpnFailureReport report{.type = type,
                                  .reason = reason,
                                  .errorCode = errorCode,
                                  .protocol = textOf(manager_.selectedProtocol.get()),
                                  .serverRegion = server ? std::optional(server->countryCode) : std::nullopt,
                                  .osVersion = Program::shared().osVersion,
                                  .appVersion = Program::shared().version};
    tasks_.start([report]() -> Task<> {
        try {
            co_await api::reportVpnFailure(report);
        } catch (const std::exception &) {
            // Whatever kept the tunnel down may well keep this from the service.
        }
    });
}

// Sessions.

static QString zuriruStopCategory(const QString &reason)
{
    static const std::pair<const char *, QStringList> categories[]{
        {"user", {"userInitiated", "userLogout", "userSwitch"}},
        {"network", {"noNetworkAvailable", "unrecoverableNetworkChange", "connectionFailed"}},
        {"sleep_resume", {"sleep", "idleTimeout"}},
        {"app_exit", {"appUpdate"}},
        {"service_stopped", {"superceded", "configurationRemoved", "configurationDisabled", "providerDisabled"}},
    };
    for (const auto &[category, reasons] : categories) {
        if (reasons.contains(reason))
            return category;
    }
    return "system";
}

void ConnectReporter::sessionBegan()
{
    sessionStartedAt_ = Clock::shared().now();
}

void ConnectReporter::reportZuriruEnded()
{
    const auto startedAt = std::exchange(sessionStartedAt_, {});
    if (!startedAt)
        return;
    const auto number = lastCleanStopReason();
    const QString reason = number ? stopReasonName(*number) : "unclean";
    QJsonObject facts{{"disconnectBy", zuriruStopCategory(reason)},
                      {"stopReason", reason},
                      {"sysErr", systemError()},
                      {"sessionSec", std::max<qint64>(0, qint64(Clock::shared().now() - *startedAt))}};
    overlay(facts, memoryRecordFacts(*startedAt));
    track({.event = "zuriru_ended", .context = facts});
}
