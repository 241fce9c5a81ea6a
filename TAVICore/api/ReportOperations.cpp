/*
 * Fetches the targets for diagnostics and reports launches, failures and stages of use to the
 * service. Reports that may get lost go through tell(), which swallows an APIError; the others let
 * it reach the caller. Several reports end without sending anything when telemetry is off, and
 * onboarding stages are also checked against the list of those already reported.
 */
#include "Platform/process/Program.h"
#include "TAVICore/account/Devices.h"
#include "TAVICore/api/Endpoints.h"
#include "TAVICore/brand/BrandInfo.h"
#include "TAVICore/credentials/SharedAuthKeychain.h"
#include "TAVICore/diagnosis/Diagnostics.h"
#include "TAVICore/log/AppLogger.h"

Task<DiagnosticTargetsAnswer> APIClient::getDiagnosticTargets()
{
    try {
        const auto targets =
            co_await get<DiagnosticTargets>("/diagnostics/targets", {.cachePolicy = CachePolicy::IgnoreAll});
        co_return DiagnosticTargetsAnswer{200, std::make_shared<const DiagnosticTargets>(targets)};
    } catch (const APIError &error) {
        // The service did answer, but with something unreadable: 200 without targets tells this
        // from a refusal.
        if (error.kind == APIError::DecodingError)
            co_return DiagnosticTargetsAnswer{200};
        // Only these two kinds pass on their status, so a 503 read as a server error gives 503.
        // Any other APIError, such as a network error, gives 0.
        const bool isPlain = error.kind == APIError::HttpError || error.kind == APIError::ServerError;
        co_return DiagnosticTargetsAnswer{isPlain ? error.httpStatusCode.value_or(0) : 0};
    }
}

Task<DiagnosticsResponse> APIClient::postDiagnostics(DiagnosticsPayload report)
{
    return post<DiagnosticsResponse>("/diagnostics", report);
}

Task<> APIClient::reportAppLaunched(QString deviceId)
{
    if (BrandInfo::isPartnerAuth())
        co_return;
    const auto &program = Program::shared();
    // The language is what stands before the first hyphen, "en" for "en-US". first() needs at
    // least one preferred language in the list.
    const AppLaunchedRequest body{.deviceId = deviceId,
                                  .platform = "macos",
                                  .deviceModel = program.machineModel,
                                  .osVersion = program.reportedOSVersion,
                                  .appVersion = program.version,
                                  .language = program.preferredLanguages.first().section('-', 0, 0)};
    // This request goes to transmit() and not through post(), so the whole URL and the headers are
    // put together here, and exchange() neither checks the status nor recovers from a 401.
    Request request{.method = "POST", .url = BrandInfo::apiBaseURL() + "/app-launched", .body = encode(body)};
    request.headers.set("Content-Type", "application/json");
    request.headers.set("User-Agent", "TAVIONE-macOS/1.0");
    BrandInfo::stampAppBundle(request);
    co_await transmit(request);
    AppLogger::api.info("App launched event sent for device %s", deviceId.left(8));
}

Task<AcquisitionResponse> APIClient::sendAcquisitionServerSide(QString rawToken, QString deviceId)
{
    const QJsonObject body{{"resolveServerSide", true}, {"rawToken", rawToken}, {"deviceId", deviceId}};
    return post<AcquisitionResponse>("/acquisition", body);
}

Task<> APIClient::reportVpnFailure(VpnFailureReport report)
{
    // Unlike the reports sent with tell(), a failure here is thrown to the caller.
    if (BrandInfo::telemetryEnabled())
        co_await post("/analytics/vpn-failure", report);
}

/// For what the service may miss.
Task<> APIClient::tell(QString path, QJsonObject report)
{
    try {
        co_await post(path, report);
    } catch (const APIError &) {
    }
}

Task<> APIClient::reportOnboardingStage(QString stage)
{
    if (!BrandInfo::telemetryEnabled() || stage.isEmpty() || reportedOnboardingStages_.contains(stage))
        co_return;
    // Noted before the sending, so that a second call during the wait finds the stage and ends. A
    // stage whose report failed stays noted too and isn't sent again while the list holds it.
    reportedOnboardingStages_ << stage;
    co_await tell("/onboarding/stage",
                  {{"stage", stage}, {"deviceId", SharedAuthKeychain::getOrCreateDeviceId()}, {"platform", "macos"}});
}

Task<> APIClient::reportTransitionEvent(QString event, QString stage)
{
    if (BrandInfo::telemetryEnabled())
        co_await tell("/telemetry/vpn-transition",
                      {{"event", event},
                       {"stage", stage},
                       {"platform", "macos"},
                       {"appVersion", Program::shared().version},
                       {"deviceId", SharedAuthKeychain::getOrCreateDeviceId()}});
}
