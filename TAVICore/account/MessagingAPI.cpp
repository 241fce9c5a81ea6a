/*
 * Wraps the messaging and call endpoints, one request to a function, and hands back the decoded
 * replies.
 */
#include "TAVICore/account/MessagingAPI.h"

#include "TAVICore/api/Requests.h"

Task<MatrixLoginResponse> api::matrixLogin()
{
    return post<MatrixLoginResponse>("/matrix/login", EmptyRequest());
}

Task<ReportClientResponse> api::reportClient(QString bundleId)
{
    return post<ReportClientResponse>("/auth/report-client", ReportClientRequest{bundleId});
}

Task<TurnCredentialsResponse> api::fetchTurnCredentials()
{
    return get<TurnCredentialsResponse>("/calls/turn-credentials");
}

Task<VoipTokenResponse> api::registerVoipToken(QString token, QString bundleId)
{
    return post<VoipTokenResponse>("/calls/voip-token", VoipTokenRequest{token, bundleId});
}

Task<VoipTokenResponse> api::registerVoipPusher(QString token, QString bundleId)
{
    return post<VoipTokenResponse>("/calls/register-voip-pusher", VoipTokenRequest{token, bundleId});
}

Task<UserDirectoryResponse> api::searchUsers(QString query, int limit, int offset)
{
    // The arguments are filled in by one arg() call, in a single pass. With chained calls, a plus
    // sign encoded as "%2B" in the query would offer its "%2" as a place for the limit. Blanks
    // around the query are cut off before encoding.
    return get<UserDirectoryResponse>(
        QStringLiteral("/users/search?q=%1&limit=%2&offset=%3")
            .arg(encoded(query.trimmed()), QString::number(limit), QString::number(offset)));
}
