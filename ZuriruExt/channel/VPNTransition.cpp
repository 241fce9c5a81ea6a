#include "ZuriruExt/channel/VPNTransition.h"

#include "Platform/json/Json.h"
#include "Platform/process/Program.h"
#include "Platform/tasks/TaskOwner.h"
#include "TAVICore/brand/BrandInfo.h"
#include "TAVICore/brand/ServiceAccount.h"
#include "TAVICore/credentials/SharedAuthKeychain.h"
#include "TAVICore/tunnel/TunnelConfigFile.h"
#include "TAVICore/tunnel/TunnelRecords.h"
#include "ZuriruExt/channel/ServiceChannelTransport.h"

static QJsonObject recordOf(const VPNTransition &transition)
{
    const auto &program = Program::shared();
    const auto sessionId = ServiceChannelMarks::stored().sessionId;
    return {{"event", transition.event},
            {"stage", transition.stage},
            {"platform", "macos"},
            {"appVersion", program.version},
            {"context", QJsonObject{{"build", program.build}}},
            {"action", toJson(transition.action)},
            {"reason", toJson(transition.reason)},
            {"elapsedSec", toJson(transition.elapsedSec)},
            {"deviceId", toJson(zuriruDeviceId())},
            {"sessionId", toJson(sessionId.isEmpty() ? std::nullopt : std::optional(sessionId))},
            {"cred", toJson(ServiceAccount::generationTag(appGroupZuriruConfig()))}};
}

void postVPNTransition(const VPNTransition &transition)
{
    if (!BrandInfo::telemetryEnabled())
        return;
    start([body = printJson(recordOf(transition)), token = SharedAuthKeychain::getToken(),
           transport = serviceChannelTransport(15s)]() -> Task<> {
        Request request{.method = "POST", .url = BrandInfo::apiBaseURL() + "/telemetry/vpn-transition", .body = body};
        request.headers.set("Content-Type", "application/json");
        if (token)
            request.headers.set("Authorization", "Bearer " + *token);
        co_await sendZuriruRequest(request, transport);
    });
}
