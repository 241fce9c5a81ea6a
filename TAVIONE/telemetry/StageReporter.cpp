#include "TAVIONE/telemetry/StageReporter.h"

#include "Platform/defaults/Defaults.h"
#include "Platform/tasks/Timing.h"
#include "Platform/world/World.h"
#include "TAVICore/api/Requests.h"
#include "TAVICore/brand/BrandInfo.h"
#include "TAVICore/credentials/SharedAuthKeychain.h"
#include "TAVIONE/telemetry/AnalyticsService.h"

static constexpr auto defaultsKey = "stage_reporter_queue_v1";
static constexpr qsizetype maxQueued = 100;

/// True when the answer settles it: taken, or refused for good.
static Task<bool> send(QString stage)
{
    const QJsonObject body{
        {"stage", stage}, {"deviceId", SharedAuthKeychain::getOrCreateDeviceId()}, {"platform", "macos"}};
    if (SharedAuthKeychain::isDeviceIdProvisional())
        co_return false;
    try {
        const Request request{.method = "POST", .url = "/onboarding/stage", .body = encode(body), .timeLimit = 15s};
        const int status = (co_await withTimeout(20s, APIClient::shared().send(request))).status;
        co_return status / 100 == 2 || (status / 100 == 4 && status != 408 && status != 429);
    } catch (const std::exception &) {
        co_return false;
    }
}

StageReporter::StageReporter() : queue_(tryDecodeEntries<QString>(Defaults::standard().get(defaultsKey, QByteArray())))
{
}

StageReporter &StageReporter::shared()
{
    return World::shared<StageReporter>();
}

void StageReporter::report(const QString &stage)
{
    if (!BrandInfo::telemetryEnabled() || stage.isEmpty() || ackedThisSession_.contains(stage)
        || queue_.contains(stage))
        return;
    queue_ << stage;
    queue_ = queue_.last(std::min(queue_.size(), maxQueued));
    store();
    tasks_.start(flush());
}

Task<> StageReporter::flush()
{
    if (isFlushing_ || !BrandInfo::telemetryEnabled() || !AnalyticsService::hasConsent())
        co_return;
    isFlushing_ = true;
    const auto done = qScopeGuard([this] { isFlushing_ = false; });
    while (!queue_.isEmpty()) {
        const auto stage = queue_.first();
        if (!co_await send(stage))
            co_return;
        queue_.removeAll(stage);
        ackedThisSession_ << stage;
        store();
    }
}

void StageReporter::store() const
{
    Defaults::standard().set(defaultsKey, encode(queue_));
}
