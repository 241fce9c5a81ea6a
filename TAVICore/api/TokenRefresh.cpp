// What a 401 says of the person's token, and how the token is kept fresh.

#include "Platform/tasks/Timing.h"
#include "TAVICore/account/AccountMessages.h"
#include "TAVICore/account/SignIn.h"
#include "TAVICore/api/Requests.h"
#include "TAVICore/brand/BrandInfo.h"
#include "TAVICore/log/AppLogger.h"

static bool isPartnerTokenInvalid(const QByteArray &body)
{
    const auto error = tryDecode<ErrorResponse>(body);
    return error && error->code && error->code->toLower() == "b2b_token_invalid";
}

static void signalSessionExpired()
{
    if (BrandInfo::isPartnerAuth())
        post(PartnerSessionRenewalNeeded{});
    else
        post(AuthTokenExpired{});
}

/// Whether the request is worth repeating with the token that is stored now. Otherwise the call fails, and
/// where the token itself is refused, the session has ended. The order of the questions matters.
Task<bool> APIClient::isWorthRepeating(Response refused, std::optional<QString> token, bool isRepeat)
{
    constexpr auto freshFor = 5s;
    constexpr auto coolOff = 30s;
    const auto path = QUrl(refused.url).path();
    const auto now = Clock::shared().uptime();

    const auto stored = getAuthToken();
    if (!stored)
        co_return false;
    if (stored != token)
        co_return !isRepeat;
    if (isPartnerTokenInvalid(refused.body)) {
        AppLogger::auth.warning("TAVI-AUTHDROP: 401 b2b_token_invalid on %@ → partner renewal, no refresh", path);
        signalSessionExpired();
        co_return false;
    }
    if (limitedDirectIP_ || isHostLimited_ || isHostBlocked_) {
        AppLogger::auth.warning("TAVI-AUTHDROP: 401 on %@ during LIMITED — suppressing logout (environmental)", path);
        co_return false;
    }
    if (refreshedAt_ && now - *refreshedAt_ < freshFor) {
        AppLogger::auth.warning("TAVI-AUTHDROP: 401 on %@ right after successful refresh → authTokenExpired", path);
        signalSessionExpired();
        co_return false;
    }
    if (refreshFailure_ && now - refreshFailure_->at < coolOff) {
        AppLogger::api.error("Skipping /auth/refresh — last failure %lds ago", int((now - refreshFailure_->at) / 1s));
        if (refreshFailure_->isRejection) {
            AppLogger::auth.warning("TAVI-AUTHDROP: 401 on %@ — cool-off after auth-rejection → authTokenExpired",
                                    path);
            signalSessionExpired();
        } else {
            AppLogger::auth.warning("TAVI-AUTHDROP: 401 on %@ — cool-off after ENVIRONMENTAL fail → keeping session",
                                    path);
        }
        co_return false;
    }
    co_return !isRepeat && co_await refreshTokenCoalesced();
}

/// Joins the refresh under way, or begins one. False when it fails, or takes longer than anybody waits; it
/// goes on all the same.
Task<bool> APIClient::refreshTokenCoalesced()
{
    if (!refresh_.isRunning())
        refresh_ = tasks_.start(doRefresh());
    try {
        co_return co_await withTimeout(12s, refresh_);
    } catch (const std::exception &) {
        co_return false;
    }
}

Task<bool> APIClient::doRefresh()
{
    auto token = getAuthToken();
    try {
        const auto response =
            co_await exchange({.method = "POST", .url = "/auth/refresh", .body = "{}"}, {.signsIn = true});
        const auto reply = api::decoded<AuthResponse>(response);
        if (const auto rotated = response.headers.value("X-New-Token"); !rotated.isEmpty())
            token = rotated;
        // The person may have signed out meanwhile, or into another account.
        if (getAuthToken() != token)
            co_return false;
        saveAuthToken(reply.token);
        announceConfig(reply.vpnConfig);
        refreshedAt_ = Clock::shared().uptime();
        co_return true;
    } catch (const APIError &error) {
        if (getAuthToken() != token)
            co_return false;
        const int status = error.httpStatusCode.value_or(0);
        const bool isRejection = status == 401 || status == 403;
        refreshFailure_ = {Clock::shared().uptime(), isRejection};
        AppLogger::auth.warning("TAVI-AUTHDROP: /auth/refresh failed (%@) authRejection=%@", error.what(),
                                isRejection ? "YES→logout" : "NO→keep session");
        if (isRejection)
            signalSessionExpired();
        co_return false;
    }
}
