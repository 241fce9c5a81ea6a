/*
 * Sends one chat message to the service as JSON and returns the decoded reply with its HTTP
 * status. The account's token goes along only to a host that APIHosts counts as confidential, and
 * the answer says whether it did. A rate limit leaves as an exception of its own, which the caller
 * has to catch.
 */
#include "TAVIONE/chat/ChatAPI.h"

#include "Platform/defaults/Defaults.h"
#include "Platform/json/Json.h"
#include "Platform/process/Program.h"
#include "TAVICore/api/APIClient.h"
#include "TAVICore/brand/BrandInfo.h"
#include "TAVICore/brand/ServiceSites.h"
#include "TAVICore/credentials/KeychainHelper.h"
#include "TAVICore/hosts/APIHosts.h"
#include "TAVIONE/chat/ChatLinks.h"

JSON_FIELDS(ChatResponse, success, response, error)

QString chatLanguageCode()
{
    return ServiceSites::language(Defaults::standard().get<QString>("selectedLanguage", {}));
}

static QByteArray bodyOf(const QString &message, const QString &sessionId)
{
    QJsonObject body{{"message", message},          {"sessionId", sessionId},
                     {"projectCode", "tavione"},    {"language", chatLanguageCode()},
                     {"sourceDomain", "macos-app"}, {"platform", "macos"}};
    // The version and the user's name are left out of the body when there is none to give; a
    // longer version is cut to 20 characters.
    if (const auto version = Program::shared().version; !version.isEmpty())
        body["appVersion"] = version.left(20);
    if (const auto name = ChatLinks::userName(KeychainHelper::shared().getUserInfo().value_or(UserInfo()).name))
        body["userName"] = *name;
    return printJson(body);
}

Task<ChatAnswer> performChatRequest(QString message, QString sessionId)
{
    Request request{.method = "POST",
                    .url = BrandInfo::apiOrigin() + "/api/ai-chat/chat",
                    .body = bodyOf(message, sessionId),
                    .timeLimit = 60s};
    request.headers.set("Content-Type", "application/json");
    request.headers.set("User-Agent", "TAVIONE-VPN-iOS/1.0");
    BrandInfo::stampAppBundle(request);
    // "APIOrigin" may name a host without pins.
    const auto token = APIHosts::isConfidential(request.url) ? APIClient::shared().getAuthToken().value_or("") : "";
    // An empty token means either that there is none or that the host may not have it. The message
    // is sent in both cases.
    if (!token.isEmpty())
        request.headers.set("Authorization", "Bearer " + token);

    const auto response = co_await APIClient::shared().transmitPatiently(request);
    // Tested before decoding, so a 429 needs no body in the chat's format. Other statuses are not
    // judged here: the body is decoded and the status passed on in the answer.
    if (response.status == 429)
        throw ChatRateLimited();
    co_return ChatAnswer{decode<ChatResponse>(response.body), response.status, !token.isEmpty()};
}
