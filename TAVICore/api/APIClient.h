#pragma once

#include "Platform/http/Session.h"
#include "Platform/tasks/TaskOwner.h"
#include "TAVICore/account/AccountEpoch.h"

#include <source_location>

class APIError;
struct VPNLocationChanged;

/// What an operation asks for beyond the common way of a request.
struct APIOptions {
    /// Sends the person's token, if there is one.
    bool requiresAuth = true;
    /// A 401 may answer what the person entered: it is believed once a fresh token has been tried, or none, and ends
    /// no session.
    bool signsIn = false;
    /// The token names the account that the sign-in is to keep, so nothing goes out without it. Where the session has
    /// ended, the request fails with SessionGoneDuringCodeEntry; where that is not known at the moment, as if the
    /// service were out of reach.
    bool keepsAccount = false;
    /// What is sent takes the place of what the account has. After a new token it is left to the caller to send it
    /// again, once it is known that the account is still the same.
    bool replacesAll = false;
    /// Sends the request on a new connection, so that the answer shows the way that traffic takes at this moment.
    bool freshSession = false;
    /// Takes the place of the session's policy.
    std::optional<CachePolicy> cachePolicy;
    /// Statuses other than 2xx that are no error to this operation; see exchange().
    QList<int> alsoReads;
};

/// The one way in which a program talks to the service: it keeps the token, sends requests, and knows what a
/// 401 means. The operations stand with their subjects, in namespace api; Requests.h says how one is written.
class APIClient {
public:
    static APIClient &shared();
    APIClient();

    // The token of the signed-in person.
    std::optional<QString> getAuthToken() const;
    /// Keeps the token of a sign-in. False when the keychain did not take it.
    bool saveAuthToken(const QString &token, std::source_location caller = std::source_location::current());
    void clearAuthToken();
    /// Trades the token for a new one, or joins the trade that runs. Whether that succeeded within the time. Where the
    /// service refuses it, the session has ended, and that is told unless it was for somebody who is signing in.
    Task<bool> refreshTokenCoalesced(Seconds patience = 12s, bool isForSignIn = false);
    bool hasAuthToken() const { return getAuthToken().has_value(); }

    // While the service is reached in a limited way, a 401 ends no session.
    /// Sends everything to this literal address; nothing ends that.
    void setLimitedDirectIP(const std::optional<QString> &address);
    void setHostLimitedMode(bool limited) { isHostLimited_ = limited; }
    void setHostBlocked(bool blocked) { isHostBlocked_ = blocked; }

    // Set by the application at its start.
    std::function<bool()> isVPNActiveProvider = [] { return false; };
    std::function<void(const QString &path, int status)> apiErrorLogger = [](const QString &, int) {};
    std::function<void(const VPNLocationChanged &)> vpnLocationChangedHandler = [](const VPNLocationChanged &) {};

    // For operations that look at the answer themselves; the others use Requests.h.
    /// An answer with a status of 2xx or `alsoReads`, after the token was refreshed and the request repeated
    /// where that was needed. Throws APIError for all others. After a sign-in or sign-out nothing is repeated,
    /// and a GET that went out with a token fails as cancelled; what was changed is still reported as done.
    Task<Response> exchange(Request request, APIOptions options = {});
    /// The answer whatever its status, with nothing done about a 401. Throws APIError when there is none.
    Task<Response> send(Request request, APIOptions options = {});
    /// Sends just this, without the common headers, and throws what the transport throws.
    Task<Response> transmit(Request request, bool freshSession = false);
    /// Transmits a request whose answer takes long: the server may keep silent for all of the request's time limit.
    Task<Response> transmitPatiently(Request request);
    /// What a failed reply means. Tells apiErrorLogger of it.
    APIError errorOf(const Response &response) const;

private:
    Request stamp(Request request, const APIOptions &options) const;
    void takeNewToken(const Response &response, const std::optional<QString> &token);

    // TokenRefresh.cpp
    /// What follows from a 401.
    enum class Verdict { Fail, Repeat, Refresh, TokenIsDead };
    /// How the refreshes of one session went, by the time since the boot: neither sleep nor setting the clock
    /// ends a session.
    struct Refreshes {
        struct Failure {
            Seconds at;
            bool isRejection;
        };
        bool wasRejected() const { return failure && failure->isRejection; }

        AccountEpoch epoch;
        std::optional<Seconds> succeededAt;
        std::optional<Failure> failure;
        Task<bool> latest;
        bool isForSignIn = false;
    };

    bool isLimited() const { return limitedDirectIP_ || isHostLimited_ || isHostBlocked_; }
    static bool isUsable(const QString &token);
    bool renewToken(const QString &token);
    Refreshes &refreshes();
    Task<bool> recover(Response refused, std::optional<QString> token, bool isRepeat, APIOptions *options);
    Verdict judge(const Response &refused, const std::optional<QString> &token);
    Task<bool> doRefresh();

    Refreshes refreshes_;
    std::optional<QString> limitedDirectIP_;
    bool isHostLimited_ = false;
    bool isHostBlocked_ = false;

    Session session_;
    TaskOwner tasks_;
};
