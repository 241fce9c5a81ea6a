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

/// Which of the service account's credentials the tunnel runs on.
static std::optional<QString> credentialName()
{
    const auto config = appGroupZuriruConfig();
    if (!isServiceAccountConfig(config))
        return std::nullopt;
    return config.contains("tavi-bundle-svc-2") ? "k2" : config.contains("tavi-bundle-svc") ? "k1" : "k3";
}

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
            {"cred", toJson(credentialName())}};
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
