#pragma once

#include "Platform/http/Session.h"
#include "Platform/tasks/TaskOwner.h"

#include <source_location>

class APIError;
struct APIUserProfile;
struct AuthResponse;
struct AuthVpnConfig;
struct UpdateProfileRequest;
struct UserDevicesResponse;
struct VPNClientPolicy;
struct VPNLocationChanged;

/// What an endpoint asks for beyond the common way of a request.
struct APIOptions {
    /// Sends the person's token, if there is one.
    bool requiresAuth = true;
    /// A 401 answers what the person entered: it says nothing of the token, and ends no session.
    bool signsIn = false;
    /// On connections of its own, so that the answer shows the way that traffic takes at this moment.
    bool freshSession = false;
    CachePolicy cachePolicy = CachePolicy::Protocol;
    /// Statuses other than 2xx that are no error to this endpoint; see exchange().
    QList<int> alsoReads;
};

/// The one way in which a program talks to the service. Every operation gives its reply as a record, or
/// throws APIError.
///
/// An operation is declared below with its record declared ahead, under its subject, and written in that
/// subject's file, which includes Endpoints.h:
///
///     Task<APIUserProfile> APIClient::updateProfile(UpdateProfileRequest profile)
///     {
///         return put<APIUserProfile>("/user/profile", profile);
///     }
///
/// Paths stand below the brand's base URL, or are whole URLs; what is put into one goes through encoded().
/// Without a record, as in post(path, body), nothing of the reply's body is read. The token, its refresh,
/// the choice of the host and the mapping of errors are taken care of.
class APIClient {
public:
    static APIClient &shared();
    APIClient();

    // The token of the signed-in person.
    std::optional<QString> getAuthToken() const;
    /// False when the keychain did not take it.
    bool saveAuthToken(const QString &token, std::source_location caller = std::source_location::current());
    void clearAuthToken();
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

    // What the latest fetchVPNConfig() and fetchSubscriptionConfigsWithName() learned on the way.
    std::optional<QString> lastServedGroup() const { return lastServedGroup_; }
    std::optional<QString> lastAssignedGroup() const { return lastAssignedGroup_; }
    std::optional<QString> lastAssignedBy() const { return lastAssignedBy_; }
    std::optional<QString> lastReconnect() const { return lastReconnect_; }
    std::shared_ptr<const VPNClientPolicy> lastPolicy() const { return lastPolicy_; }
    /// On the wall clock; absent until a reply had a policy.
    std::optional<double> lastPolicyAt() const { return lastPolicyAt_; }
    /// Whether the latest configuration's entry block was stored.
    bool lastEntriesSaved() const { return lastEntriesSaved_; }

    // VPN configuration, entries and locations: VPNOperations.cpp

    // Sign-in, linked identities and account merge: SignInOperations.cpp
    Task<AuthResponse> login(QString email, QString password);

    // Account, profile and devices: AccountOperations.cpp
    Task<APIUserProfile> updateProfile(UpdateProfileRequest profile);
    Task<UserDevicesResponse> fetchUserDevices();

    // DNS protection, bypass and IP information: ProtectionOperations.cpp

    // Diagnostics and reports: ReportOperations.cpp

    // Content, lifecycle and remote configuration: ContentOperations.cpp

private:
    // Defined in Endpoints.h.
    template <class Reply> Task<Reply> get(QString path, APIOptions options = {});
    template <class Reply = void, class Body> Task<Reply> post(QString path, const Body &body, APIOptions options = {});
    template <class Reply = void, class Body> Task<Reply> put(QString path, const Body &body);
    template <class Reply = void, class Body> Task<Reply> remove(QString path, const Body &body);
    template <class Reply = void> Task<Reply> remove(QString path);
    /// What the above stand for, where an endpoint has headers or a time limit of its own.
    template <class Reply> Task<Reply> ask(Request request, APIOptions options = {});

    // For endpoints that look at the answer themselves.
    /// An answer with a status of 2xx or `alsoReads`, after the token was refreshed and the request repeated
    /// where that was needed. Throws APIError for all others.
    Task<Response> exchange(Request request, APIOptions options = {});
    template <class Reply> Reply decoded(const Response &response);
    /// What a failed reply means. Tells apiErrorLogger of it.
    APIError errorOf(const Response &response) const;
    /// The answer whatever its status, with nothing done about a 401. Throws APIError when there is none.
    Task<Response> send(Request request, APIOptions options = {});
    /// Sends just this, without the common headers, and throws what the transport throws.
    Task<Response> transmit(Request request, bool freshSession = false);

    static QString encoded(const QString &value) { return QString::fromLatin1(QUrl::toPercentEncoding(value)); }

    Request stamp(Request request, const APIOptions &options) const;
    void takeNewToken(const Response &response, const std::optional<QString> &token);
    static void announceConfig(const std::optional<AuthVpnConfig> &config);
    static void harvest(const Response &response);

    Task<bool> isWorthRepeating(Response refused, std::optional<QString> token, bool isRepeat);
    Task<bool> refreshTokenCoalesced();
    Task<bool> doRefresh();

    /// On the clock of uptime: setting the time ends no session.
    struct RefreshFailure {
        double at;
        bool isRejection;
    };
    std::optional<double> refreshedAt_;
    std::optional<RefreshFailure> refreshFailure_;
    Task<bool> refresh_;

    std::optional<QString> limitedDirectIP_;
    bool isHostLimited_ = false;
    bool isHostBlocked_ = false;

    std::optional<QString> lastServedGroup_;
    std::optional<QString> lastAssignedGroup_;
    std::optional<QString> lastAssignedBy_;
    std::optional<QString> lastReconnect_;
    std::shared_ptr<const VPNClientPolicy> lastPolicy_;
    std::optional<double> lastPolicyAt_;
    bool lastEntriesSaved_ = false;
    QSet<QString> reportedOnboardingStages_;

    Session session_;
    TaskOwner tasks_;
};
