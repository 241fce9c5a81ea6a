#include "TAVIONE/telemetry/EventUpload.h"

#include "Platform/process/Program.h"
#include "TAVICore/api/Requests.h"
#include "TAVICore/brand/BrandInfo.h"
#include "TAVICore/hosts/APIHosts.h"
#include "TAVICore/log/AppLogger.h"
#include "TAVIONE/telemetry/AnalyticsService.h"

static constexpr auto restAfterFailure = 60s;

void EventUpload::start()
{
    const auto url = Program::shared().settings.value("EventsURL").toString();
    if (!url.startsWith("https://") || !BrandInfo::telemetryEnabled() || !AnalyticsService::hasConsent())
        return;
    auto &queue = ClientEventQueue::shared();
    queue.upload = [this, url](QList<ClientEventQueue::Event> events) { return send(url, std::move(events)); };
    tasks_.start(queue.flush());
}

Task<> EventUpload::send(QString url, QList<ClientEventQueue::Event> events)
{
    try {
        const Request request{.method = "POST", .url = url, .body = encode(QJsonObject{{"events", toJson(events)}})};
        const int status =
            (co_await APIClient::shared().send(request, {.requiresAuth = APIHosts::isOwnHost(hostOf(url))})).status;
        // Sent again, these would be refused again and hold up all that follows.
        if (status == 400 || status == 413 || status == 422)
            AppLogger::hosted.error("%ld client events were refused with %ld, and are dropped", events.size(), status);
        else if (status / 100 != 2)
            throw APIError::httpError(status);
    } catch (const APIError &) {
        ClientEventQueue::shared().upload = nullptr;
        rest_ = Clock::shared().after(restAfterFailure, [this] { start(); });
        throw;
    }
}
