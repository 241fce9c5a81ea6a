#include "TAVIONE/telemetry/AnalyticsService.h"

#include "TAVICore/events/ClientEventQueue.h"
#include "TAVICore/prompts/AppRatingPrompter.h"
#include "TAVIONE/telemetry/StageReporter.h"

bool AnalyticsService::hasConsent()
{
    return Defaults::standard().get("hasGivenDataConsent", false);
}

void AnalyticsService::log(const QString &event, const QJsonObject &parameters)
{
    AppLogger::hosted.info("Analytics: %s %s", event, printJson(parameters));
}

void AnalyticsService::logAPIError(const QString &endpoint, int statusCode)
{
    log("error_api", {{"endpoint", endpoint}, {"status_code", statusCode}});
}

void AnalyticsService::logAuthTapped(const QString &method)
{
    log("auth_tapped", {{"method", method}});
}

void AnalyticsService::logAuthSuccess(const QString &method)
{
    log("auth_login", {{"method", method}});
    StageReporter::shared().report("signin_" + method);
    ClientEventQueue::shared().track({.event = "auth_result", .cred = method, .result = "success"});
}

void AnalyticsService::logAuthFailure(const QString &method, const QString &reason,
                                      const std::optional<QString> &detail)
{
    ClientEventQueue::shared().track({.event = "auth_result", .cred = method, .result = reason, .detail = detail});
}

void AnalyticsService::logConnectAttempted(const QString &protocol)
{
    log("vpn_connect_attempted", {{"protocol", protocol}});
    StageReporter::shared().report("connect_attempted");
}

void AnalyticsService::logConnected(const QString &protocol, const QString &serverCountry, qint64 connectionTimeMs)
{
    log("vpn_connect",
        {{"protocol", protocol}, {"server_country", serverCountry}, {"connection_time_ms", connectionTimeMs}});
    StageReporter::shared().report("vpn_connected");
}

void AnalyticsService::logConnectFailed(const QString &reason, const QString &errorCode, const QString &protocol)
{
    log("vpn_connect_failed", {{"reason", reason}, {"error_code", errorCode}, {"protocol", protocol}});
}

void AnalyticsService::logPermissionDenied(const std::optional<QString> &errorCode)
{
    log("vpn_permission_denied", {{"error_code", toJson(errorCode)}});
    StageReporter::shared().report("vpn_permission_denied");
}

void AnalyticsService::logRepairConnection(const QString &result, bool wasConnected)
{
    log("repair_connection", {{"result", result}, {"was_connected", wasConnected}});
}

void setUpAppRatingPrompter()
{
    auto &prompter = AppRatingPrompter::shared();
    prompter.analyticsLogger = [](const QString &event) { AnalyticsService::log(event); };
    start(prompter.config.current());
}
