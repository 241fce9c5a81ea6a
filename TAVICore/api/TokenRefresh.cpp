// What a 401 says of the person's token, and how the token is kept fresh.

#include "Platform/tasks/Timing.h"
#include "TAVICore/account/AccountMessages.h"
#include "TAVICore/account/CompleteSignIn.h"
#include "TAVICore/api/Requests.h"
#include "TAVICore/brand/BrandInfo.h"
#include "TAVICore/credentials/KeychainHelper.h"
#include "TAVICore/log/AppLogger.h"

static bool isPartnerTokenInvalid(const QByteArray &body)
{
    const auto error = tryDecode<ErrorResponse>(body);
    return error && error->code && error->code->toLower() == "b2b_token_invalid";
}

static void signalSessionExpired(const QString &url)
{
    AppLogger::auth.warning("TAVI-AUTHDROP: 401 on %@ → authTokenExpired", QUrl(url).path());
    if (BrandInfo::isPartnerAuth())
        post(PartnerSessionRenewalNeeded{});
    else
        post(AuthTokenExpired{});
}

/// Whether it fits into a header field.
bool APIClient::isUsable(const QString &token)
{
    return !token.isEmpty() && std::ranges::none_of(token, [](QChar c) { return c < ' '; });
}

/// Takes the session's next token. The service may have joined the account with another one since the last.
bool APIClient::renewToken(const QString &token)
{
    if (!KeychainHelper::shared().renewToken(token))
        return false;
    refreshes().failure.reset();
    setTokenInQuestion(true);
    post(AuthTokenReplaced{});
    return true;
}

APIClient::Refreshes &APIClient::refreshes()
{
    if (!refreshes_.epoch.isCurrent())
        refreshes_ = {};
    return refreshes_;
}

/// The one place that acts on a 401. True when the request is to go out once more, with the options as they
/// are then.
Task<bool> APIClient::recover(Response refused, std::optional<QString> token, bool isRepeat, APIOptions *options)
{
    // Whoever signs in has a limit of their own, which a repetition must still meet.
    const auto patience = options->signsIn ? 5s : 12s;
    const bool needsNoToken = options->signsIn && !options->keepsAccount;
    auto verdict = judge(refused, token);
    const bool waits = verdict == Verdict::Refresh && !isRepeat;
    if (waits && co_await refreshTokenCoalesced(patience, needsNoToken)) {
        AppLogger::api.info("Token refreshed, retrying request");
        verdict = Verdict::Repeat;
    } else if (waits) {
        verdict = judge(refused, token);
    }
    if (verdict == Verdict::Repeat)
        co_return !isRepeat;

    const bool isDead = verdict == Verdict::TokenIsDead;
    if (options->signsIn) {
        // A token that was renewed, and is refused all the same, isn't what the service objects to.
        if (isRepeat || !token || (isDead && !refreshes().wasRejected()))
            co_return false;
        // An ended one must not stand in the way of who signs in.
        if (needsNoToken) {
            options->requiresAuth = false;
            co_return true;
        }
        if (!isDead && hasAuthToken())
            throw APIError::networkError(std::make_exception_ptr(URLError(URLError::TimedOut)));
    }
    // A refresh tells it by itself.
    if (isDead && !waits)
        signalSessionExpired(refused.url);
    co_return false;
}

/// The order of the questions matters.
APIClient::Verdict APIClient::judge(const Response &refused, const std::optional<QString> &token)
{
    constexpr auto freshFor = 5s;
    constexpr auto coolOff = 30s;
    const auto because = [&](const char *reason, Verdict verdict) {
        AppLogger::auth.warning("TAVI-AUTHDROP: 401 on %@ %@", QUrl(refused.url).path(), reason);
        return verdict;
    };
    const auto now = Clock::shared().sinceBoot();
    const auto &past = refreshes();

    const auto stored = getAuthToken();
    if (!stored)
        return Verdict::Fail;
    if (stored != token)
        return Verdict::Repeat;
    if (isPartnerTokenInvalid(refused.body))
        return because("b2b_token_invalid → partner renewal, no refresh", Verdict::TokenIsDead);
    if (isLimited())
        return because("during LIMITED — suppressing logout (environmental)", Verdict::Fail);
    if (past.succeededAt && now - *past.succeededAt < freshFor)
        return because("right after successful refresh", Verdict::TokenIsDead);
    if (!past.failure || now - past.failure->at >= coolOff)
        return Verdict::Refresh;
    AppLogger::api.error("Skipping /auth/refresh — last failure %lds ago", int((now - past.failure->at) / 1s));
    return past.failure->isRejection ? because("— cool-off after auth-rejection", Verdict::TokenIsDead)
                                     : because("— cool-off after ENVIRONMENTAL fail → keeping session", Verdict::Fail);
}

/// Joins the refresh under way, or begins one. False when it fails, or takes longer than anybody waits; it
/// goes on all the same.
Task<bool> APIClient::refreshTokenCoalesced(Seconds patience, bool isForSignIn)
{
    auto &current = refreshes();
    if (!current.latest.isRunning()) {
        current.latest = tasks_.start(doRefresh());
        current.isForSignIn = false;
    }
    current.isForSignIn |= isForSignIn;
    try {
        co_return co_await withTimeout(patience, refreshes().latest);
    } catch (const std::exception &) {
        co_return false;
    }
}

Task<bool> APIClient::doRefresh()
{
    const AccountEpoch asked;
    auto token = getAuthToken();
    const auto isOutdated = [&] { return !asked.isCurrent() || getAuthToken() != token; };
    const QList refusals{401, 403};
    bool isRejection = false;
    const auto &clock = Clock::shared();
    const auto sleptBefore = clock.sinceBoot() - clock.uptime();
    try {
        const auto response =
            co_await exchange({.method = "POST", .url = "/auth/refresh", .body = "{}"}, {.alsoReads = refusals});
        if (response.isAnonymous || refusals.contains(response.status)) {
            isRejection = !response.isAnonymous;
            throw errorOf(response);
        }
        const auto reply = api::decoded<AuthResponse>(response);
        if (!isUsable(reply.token))
            throw APIError(APIError::InvalidResponse);
        if (const auto rotated = response.headers.value("X-New-Token"); !rotated.isEmpty())
            token = rotated;
        if (isOutdated())
            co_return false;
        if (!renewToken(reply.token))
            throw KeychainRefused();
        // A sleep before the answer came has aged the token.
        refreshes().succeededAt = clock.uptime() + sleptBefore;
        announceConfig(reply.vpnConfig);
        co_return true;
    } catch (const std::exception &error) {
        if (isOutdated())
            co_return false;
        refreshes().failure = {clock.sinceBoot(), isRejection};
        AppLogger::auth.warning("TAVI-AUTHDROP: /auth/refresh failed (%@) authRejection=%@", error.what(),
                                isRejection ? "YES→logout" : "NO→keep session");
        if (isRejection && !refreshes().isForSignIn && !isLimited())
            signalSessionExpired("/auth/refresh");
        co_return false;
    }
}
