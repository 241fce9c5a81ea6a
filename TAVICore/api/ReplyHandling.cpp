// What becomes of the service's replies, whichever operation they answer.

#include "TAVICore/account/CompleteSignIn.h"
#include "TAVICore/api/Requests.h"
#include "TAVICore/catalogue/SignedVPNEntries.h"
#include "TAVICore/catalogue/VPNEntries.h"
#include "TAVICore/hosts/APIHosts.h"

/// What anybody else says of the token counts for nothing.
static bool isOfTheService(const Response &response)
{
    return !response.isAnonymous && APIHosts::isConfidential(response.url);
}

/// What the service says to this is final.
static bool isRefresh(const Request &request)
{
    // Keeps a refused refresh out of recover(), which could otherwise start another refresh for
    // it. The match is on the end of the URL, so a query after the path would defeat it.
    return request.url.endsWith("/auth/refresh");
}

// Sends the request until there is a reply to return or an error to throw. recover() answers false
// to a repetition, so a request goes out twice at most.
Task<Response> APIClient::exchange(Request request, APIOptions options)
{
    const AccountEpoch asked;
    for (bool isRepeat = false;; isRepeat = true) {
        // Read anew on each turn, since a refresh may have replaced it. recover() compares it with
        // the stored token to see whether the refusal still concerns that one.
        const auto token = options.requiresAuth ? getAuthToken() : std::nullopt;
        const auto response = co_await send(request, options);
        // Data read for an account that has gone isn't delivered, even if the reply was a success.
        // Other methods still report their outcome, but the check below keeps their new token from
        // being taken.
        if (token && request.method == "GET" && !asked.isCurrent())
            throw APIError::networkError(std::make_exception_ptr(URLError(URLError::Cancelled)));
        if (response.status >= 200 && response.status < 300) {
            if (asked.isCurrent())
                takeNewToken(response, token);
            co_return response;
        }
        // Stands before the handling of 401, so that a caller which lists 401, as doRefresh()
        // does, gets the reply itself and sets off no recovery.
        if (options.alsoReads.contains(response.status))
            co_return response;
        if (response.status != 401 || !options.requiresAuth || !isOfTheService(response) || isRefresh(request))
            throw errorOf(response);
        // recover() may clear requiresAuth through the pointer, and the next turn then goes out
        // without a token.
        const bool goesOutAgain = asked.isCurrent() && co_await recover(response, token, isRepeat, &options);
        if (options.keepsAccount && token && (!asked.isCurrent() || refreshes().wasRejected()))
            throw APIError(APIError::SessionGoneDuringCodeEntry);
        // The account is checked again because it may have changed while recover() was waiting.
        // Whoever signs in gets the refusal as errorOf() reads it; the others get a plain 401.
        if (!goesOutAgain || !asked.isCurrent() || (options.replacesAll && isTokenInQuestion()))
            throw options.signsIn ? errorOf(response) : APIError::httpError(401);
    }
}

/// The service may send a new token with any reply to the old one. It is of no use when that has gone meanwhile.
void APIClient::takeNewToken(const Response &response, const std::optional<QString> &token)
{
    const auto rotated = response.headers.value("X-New-Token");
    // If two requests go out with token A and the first reply brings B, the stored token is B by
    // the time the second reply comes, and the token in that one is dropped.
    if (token && isUsable(rotated) && isOfTheService(response) && getAuthToken() == token)
        renewToken(rotated);
}

// Goes from the particular to the general: an unreadable body leaves just the status, then come
// the account's state, the codes of the table and the device limit, and last a server error with
// the service's own text.
APIError APIClient::errorOf(const Response &response) const
{
    static const QHash<QString, APIError::Kind> kinds = {
        {"CODE_INVALID", APIError::EmailCodeInvalid},
        {"SESSION_GONE", APIError::SessionGoneDuringCodeEntry},
        {"CODE_EXPIRED", APIError::EmailCodeExpired},
        {"CODE_TOO_MANY_ATTEMPTS", APIError::EmailCodeTooManyAttempts},
        {"CODE_NOT_REQUESTED", APIError::EmailCodeNotRequested},
        {"CODE_RATE_LIMITED", APIError::EmailCodeRateLimited},
        {"EMAIL_TAKEN", APIError::EmailBelongsToAnotherAccount},
        {"EMAIL_BELONGS_TO_ANOTHER_ACCOUNT", APIError::EmailBelongsToAnotherAccount},
    };
    if (apiErrorLogger)
        apiErrorLogger(QUrl(response.url).path(), response.status);
    const auto body = tryDecode<ErrorResponse>(response.body);
    if (!body)
        return APIError::httpError(response.status);
    const auto code = body->code.value_or("");
    if (code == "ACCOUNT_FROZEN" || code == "ACCOUNT_MERGED")
        return APIError::accountNotAllowed(response.status, code);
    // The code is put in upper case for the search, so the keys of the table must be upper case
    // too: "code_expired" finds EmailCodeExpired.
    if (const auto kind = kinds.constFind(code.toUpper()); kind != kinds.constEnd()) {
        APIError error(*kind);
        error.attemptsLeft = body->attemptsLeft;
        error.retryAfterSec = body->retryAfterSec;
        error.preview = body->preview;
        return error;
    }
    // The code serves where no reason is given, so a 403 with just the code "DEVICE_LIMIT" is
    // recognised as well. Numbers that are missing become 0.
    const auto reason = body->reason.value_or(code).toLower();
    if (response.status == 403 && (reason == "device_limit" || reason == "device_limit_reached"))
        return APIError::deviceLimitReached(body->limit.value_or(0), body->current.value_or(0));
    return APIError::serverError(response.status, body->errorMessage(), body->code);
}

/// What stands under one of the keys at the top of a reply. Only a reply that names one is parsed for it.
static QJsonValue find(const QByteArray &body, const QStringList &keys)
{
    // A plain search for the quoted name, which spares most replies the parsing. It may also hit a
    // nested key; the lookup at the top level then finds nothing and gives Undefined.
    const auto isNamed = [&](const QString &key) { return body.contains('"' + key.toLatin1() + '"'); };
    if (std::ranges::none_of(keys, isNamed))
        return QJsonValue::Undefined;
    const auto object = tryDecode<QJsonObject>(body).value_or(QJsonObject());
    // The first key wins when both are there. Keys between the first and the last would never be
    // looked up, so a list holds two spellings at most.
    return object.value(object.contains(keys.first()) ? keys.first() : keys.last());
}

void api::harvest(const Response &response)
{
    const auto path = QUrl(response.url).path();
    const bool isPolicy = path.contains("/network-policy");
    auto &hosts = SignedAPIHosts::shared();
    hosts.offer(find(response.body, {"apiHosts", "api_hosts"}),
                isPolicy                       ? "policy"
                    : path.contains("/config") ? "config"
                                               : "api");
    if (hosts.enabled && VPNEntries::shared().enabled)
        SignedVPNEntries::shared().offer(find(response.body, {"vpnEntries", "vpn_entries"}),
                                         isPolicy ? "policy" : "api");
}
