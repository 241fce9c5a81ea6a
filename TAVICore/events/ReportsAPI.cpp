/*
 * Builds the usage reports and sends them. The launch report sets its own headers, goes through
 * transmit() and lets errors out to the caller, while the acquisition call returns a decoded
 * answer. Stage and transition reports go through tell(), which swallows APIError, and they are
 * dropped when the brand has telemetry switched off.
 */
#include "TAVICore/events/ReportsAPI.h"

#include "Platform/process/Program.h"
#include "Platform/world/World.h"
#include "TAVICore/api/Requests.h"
#include "TAVICore/brand/BrandInfo.h"
#include "TAVICore/credentials/SharedAuthKeychain.h"
#include "TAVICore/log/AppLogger.h"

Task<> api::reportAppLaunched(QString deviceId)
{
    if (BrandInfo::isPartnerAuth())
        co_return;
    const auto &program = Program::shared();
    // The language is cut at the first hyphen, so "de-DE" is sent as "de". The list of preferred
    // languages must not be empty, since first() needs an element.
    const AppLaunchedRequest body{.deviceId = deviceId,
                                  .platform = "macos",
                                  .deviceModel = program.machineModel,
                                  .osVersion = program.reportedOSVersion,
                                  .appVersion = program.version,
                                  .language = program.preferredLanguages.first().section('-', 0, 0)};
    Request request{.method = "POST", .url = BrandInfo::apiBaseURL() + "/app-launched", .body = encode(body)};
    request.headers.set("Content-Type", "application/json");
    request.headers.set("User-Agent", "TAVIONE-macOS/1.0");
    BrandInfo::stampAppBundle(request);
    co_await APIClient::shared().transmit(request);
    // Reached when transmit() hasn't thrown. The log gets the first eight characters of the device
    // id, not all of it.
    AppLogger::api.info("App launched event sent for device %s", deviceId.left(8));
}

Task<AcquisitionResponse> api::sendAcquisitionServerSide(QString rawToken, QString deviceId)
{
    const QJsonObject body{{"resolveServerSide", true}, {"rawToken", rawToken}, {"deviceId", deviceId}};
    return post<AcquisitionResponse>("/acquisition", body);
}

/// Sends a report that the service may miss.
static Task<> tell(QString path, QJsonObject report)
{
    // Anything but an APIError still passes through to the caller.
    try {
        co_await api::post(path, report);
    } catch (const APIError &) {
    }
}

Task<> api::reportOnboardingStage(QString stage)
{
    // A type of its own gives this set its own place in World, apart from any other set of
    // strings.
    struct ReportedStages : QSet<QString> {};
    auto &reported = World::shared<ReportedStages>();
    if (!BrandInfo::telemetryEnabled() || stage.isEmpty() || reported.contains(stage))
        co_return;
    // Marked before the sending, so that a second call during the wait sends nothing. A stage
    // whose report failed is therefore not sent again by this process either.
    reported << stage;
    co_await tell("/onboarding/stage",
                  {{"stage", stage}, {"deviceId", SharedAuthKeychain::getOrCreateDeviceId()}, {"platform", "macos"}});
}

Task<> api::reportTransitionEvent(QString event, QString stage)
{
    if (BrandInfo::telemetryEnabled())
        co_await tell("/telemetry/vpn-transition",
                      {{"event", event},
                       {"stage", stage},
                       {"platform", "macos"},
                       {"appVersion", Program::shared().version},
                       {"deviceId", SharedAuthKeychain::getOrCreateDeviceId()}});
}
