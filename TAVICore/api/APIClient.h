#pragma once

#include "Platform/http/Session.h"
#include "Platform/tasks/TaskOwner.h"

#include <source_location>

class APIError;
enum class EmailCodeIntent;
struct APIUserProfile;
struct AcquisitionResponse;
struct AffiliateAttributeResponse;
struct AppRatingConfig;
struct AppleFullName;
struct AuthByConfigTokenResponse;
struct AuthDeeplinkResponse;
struct AuthResponse;
struct AuthVpnConfig;
struct BypassCatalog;
struct BypassSettings;
struct BypassSettingsSaveResult;
struct BypassZone;
struct CabinetLinksConfig;
struct ConfigOwnerSubscriptionResponse;
struct DNSProtectionChange;
struct DNSProtectionDay;
struct DNSProtectionExceptionBody;
struct DNSProtectionState;
struct DNSProtectionStatsAck;
struct DeviceRegistrationInfo;
struct DiagnosticTargets;
struct DiagnosticsPayload;
struct DiagnosticsResponse;
struct EmailCodeRequestResponse;
struct HeartbeatPayload;
struct IPInfoResponse;
struct LegalDocumentsResponse;
struct LifecycleNextResponse;
struct LifecycleScreensResponse;
struct LinkAccountResponse;
struct MatrixLoginResponse;
struct MobileCardsResponse;
struct NetworkPolicyResponse;
struct NotificationPermissionPayload;
struct PushReminderConfig;
struct QRAuthorizeResponse;
struct QRGenerateResponse;
struct ReportClientResponse;
struct SDKConfigResponse;
struct SimpleResponse;
struct TurnCredentialsResponse;
struct UpdateProfileRequest;
struct UserDevicesResponse;
struct UserDirectoryResponse;
struct VPNClientPolicy;
struct VPNConfigResponse;
struct VPNDailyUsage;
struct VPNEndpointsResponse;
struct VPNEntriesUpdate;
struct VPNLocationChanged;
struct VPNLocationSelectResponse;
struct VPNLocationsResponse;
struct VPNUsageStats;
struct VersionGateConfig;
struct VoipTokenResponse;
struct VpnFailureReport;

/// What an endpoint asks for beyond the common way of a request.
struct APIOptions {
    /// Sends the person's token, if there is one.
    bool requiresAuth = true;
    /// A 401 answers what the person entered: it says nothing of the token, and ends no session.
    bool signsIn = false;
    /// On connections of its own, so that the answer shows the way that traffic takes at this moment.
    bool freshSession = false;
    /// In place of the session's.
    std::optional<CachePolicy> cachePolicy;
    /// Statuses other than 2xx that are no error to this endpoint; see exchange().
    QList<int> alsoReads;
};

/// Whether the service is alive, and whether it was asked through the tunnel.
struct VPNAliveAnswer {
    int status = 0;
    std::optional<bool> viaZuriru;
};

/// The tunnel configurations of a list, and how the list is called.
struct SubscriptionConfigs {
    QStringList configs;
    std::optional<QString> name;
};

/// How an identity of another service signs in here.
struct IdentitySignIn {
    /// Tells the service which account the device holds, so that the identity can join it.
    bool attachBearer = false;
    /// Signs in to the identity's own account when it has one already.
    bool retryStandaloneOnConflict = false;
    /// The person's answer to the question whether both accounts shall become one.
    std::optional<bool> confirmMerge;
};

/// The rules of the content blocker as the service sends them, or why there are none.
struct SafariRulesFetch {
    enum Kind { rules, notModified, noRulesYet };
    Kind kind;
    QByteArray payload;
    /// Names this version; given back to learn whether there is another.
    std::optional<QString> etag;
};

/// What a diagnosis is to probe, or the status that came instead; 0 when nothing came.
struct DiagnosticTargetsAnswer {
    int status = 0;
    std::shared_ptr<const DiagnosticTargets> targets;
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
    Task<VPNAliveAnswer> vpnAlive();
    /// Keeps what else the reply says in the members above.
    Task<VPNConfigResponse> fetchVPNConfig(std::optional<QString> serverLocation = {});
    /// These two bring the stored entries up to date.
    Task<VPNEntriesUpdate> fetchVPNEntriesUpdates(std::optional<qint64> cur = {});
    Task<bool> fetchVPNNetLists();
    Task<VPNEndpointsResponse> fetchVPNEndpoints();
    Task<VPNLocationsResponse> fetchVPNLocations();
    Task<VPNLocationSelectResponse> selectVPNLocation(std::optional<qint64> locationId, std::optional<QString> group);
    Task<VPNUsageStats> fetchVPNUsageStats();

    // Lists of configurations, the service's and others': SubscriptionOperations.cpp
    Task<SubscriptionConfigs> fetchSubscriptionConfigsWithName(QString url);
    Task<QStringList> fetchSubscriptionConfigs(QString url);
    Task<ConfigOwnerSubscriptionResponse> fetchSubscriptionByConfigToken(QString configToken);

    // Sign-in, linked identities and account merge: SignInOperations.cpp
    Task<AuthResponse> authWithGoogle(QString idToken, IdentitySignIn options);
    Task<AuthResponse> authWithApple(QString identityToken, std::optional<AppleFullName> fullName,
                                     std::optional<QString> email, std::optional<QString> authorizationCode,
                                     IdentitySignIn options);
    Task<AuthResponse> authWithDevice(QString deviceId, QString deviceName, QString platform);
    Task<AuthResponse> exchangeB2BToken(QString loginToken, QString deviceId);
    Task<AuthResponse> refreshToken();
    Task<SimpleResponse> forgotPassword(QString email);
    Task<EmailCodeRequestResponse> requestEmailCode(QString email, QString deviceId);
    Task<AuthResponse> verifyEmailCode(QString email, QString code, QString deviceId, EmailCodeIntent intent);
    Task<bool> deviceHadAccount(QString deviceId);
    Task<AuthResponse> login(QString email, QString password);
    /// Signs in likewise, and joins the accounts when the person has confirmed it.
    Task<AuthResponse> mergeWithEmail(QString email, QString password, bool confirmMerge);
    Task<AuthResponse> registerAccount(QString email, QString password, std::optional<QString> name);
    Task<LinkAccountResponse> linkWithApple(QString identityToken, std::optional<QString> email);
    Task<LinkAccountResponse> linkWithGoogle(QString idToken);
    Task<AuthByConfigTokenResponse> authByConfigToken(QString configToken);
    // A code that another device shows, scanned or typed.
    Task<QRGenerateResponse> generateMergeQR();
    Task<QRAuthorizeResponse> previewMergeQR(std::optional<QString> token, std::optional<QString> shortCode);
    Task<QRAuthorizeResponse> authorizeMergeQR(QString token);
    Task<QRAuthorizeResponse> authorizeMergeShortCode(QString shortCode);
    Task<AuthResponse> loginWithQR(std::optional<QString> token, std::optional<QString> shortCode);
    /// Never throws APIError.
    Task<> cancelMergeQR(std::optional<QString> token, std::optional<QString> shortCode);
    Task<AffiliateAttributeResponse> attributeAffiliate(QString code);

    // Account, profile and devices: AccountOperations.cpp
    /// Also kept for the next start; see AccountCaches.h.
    Task<APIUserProfile> fetchProfile();
    Task<APIUserProfile> updateProfile(UpdateProfileRequest profile);
    Task<UserDevicesResponse> fetchUserDevices();
    Task<> removeDevice(QString deviceId);
    Task<> deleteAccount();
    // This installation and its push messages.
    Task<> registerDevice(QString fcmToken, DeviceRegistrationInfo deviceInfo);
    Task<> unregisterDevice(QString fcmToken);
    /// For an account that has just been left, by its own token.
    Task<> unregisterDevice(QString fcmToken, QString authToken);
    Task<> updateDeviceLanguage(QString fcmToken, QString language);
    Task<> reportNotificationPermission(NotificationPermissionPayload permission);
    Task<> sendHeartbeat(HeartbeatPayload heartbeat);
    Task<AuthDeeplinkResponse> generateAuthDeeplink(QString source, std::optional<QString> to);
    Task<LegalDocumentsResponse> fetchLegalDocuments();
    // Messaging and calls.
    Task<MatrixLoginResponse> matrixLogin();
    Task<ReportClientResponse> reportClient(QString bundleId);
    Task<TurnCredentialsResponse> fetchTurnCredentials();
    Task<VoipTokenResponse> registerVoipToken(QString token, QString bundleId);
    Task<VoipTokenResponse> registerVoipPusher(QString token, QString bundleId);
    Task<UserDirectoryResponse> searchUsers(QString query, int limit, int offset);

    // DNS protection, usage, bypass and IP information: ProtectionOperations.cpp
    // Each change of DNS protection is answered with the new state. Days are "2025-03-01".
    Task<DNSProtectionState> fetchDNSProtection(QString today, std::optional<QString> lang = {});
    Task<DNSProtectionState> updateDNSProtection(DNSProtectionChange change, std::optional<QString> lang = {});
    Task<DNSProtectionState> addDNSProtectionException(DNSProtectionExceptionBody exception, QString lang);
    /// Without a domain, all exceptions go.
    Task<DNSProtectionState> deleteDNSProtectionException(std::optional<QString> domain, QString today, QString lang);
    Task<DNSProtectionStatsAck> postDNSProtectionStats(QList<DNSProtectionDay> days);
    Task<SafariRulesFetch> fetchSafariRules(std::optional<QString> etag);
    Task<QList<VPNDailyUsage>> fetchVPNDailyUsage(int days);
    /// The address from which the service is reached at this moment, as the person and as nobody.
    Task<IPInfoResponse> fetchIPInfo();
    Task<IPInfoResponse> fetchExitIPInfo();
    /// Nothing unless the service is sure of a public IPv4 address.
    Task<std::optional<QString>> fetchPublicIPStrict();
    Task<BypassCatalog> getBypassCatalog();
    Task<QList<BypassZone>> getBypassZones();
    Task<BypassSettings> getBypassSettings();
    Task<BypassSettings> updateBypassSettings(BypassSettings settings);
    Task<BypassSettingsSaveResult> saveBypassSettings(BypassSettings settings);
    /// By an address or a path on the service's host; nothing when there is no picture.
    Task<std::optional<QByteArray>> fetchBypassSiteIcon(QString path);

    // Diagnostics and reports: ReportOperations.cpp
    /// Never throws APIError.
    Task<DiagnosticTargetsAnswer> getDiagnosticTargets();
    Task<DiagnosticsResponse> postDiagnostics(DiagnosticsPayload report);
    Task<> reportAppLaunched(QString deviceId);
    Task<AcquisitionResponse> sendAcquisitionServerSide(QString rawToken, QString deviceId);
    Task<> reportVpnFailure(VpnFailureReport report);
    // Neither throws APIError. A stage is reported once in a process's life.
    Task<> reportOnboardingStage(QString stage);
    Task<> reportTransitionEvent(QString event, QString stage);

    // Content, lifecycle and remote configuration: ContentOperations.cpp
    Task<SDKConfigResponse> fetchSDKConfig();
    Task<MobileCardsResponse> fetchCards(QString lang);
    Task<LifecycleScreensResponse> fetchLifecycleScreens(QString lang);
    Task<LifecycleNextResponse> fetchLifecycleNext(QString trigger, QString lang = {});
    Task<LifecycleNextResponse> fetchLifecycleDebugParams(QString lang = {});
    Task<SimpleResponse> lifecyclePushAck(QString deliveryId);
    Task<SimpleResponse> markLifecycleScreenShown(QString ackKey);
    Task<NetworkPolicyResponse> fetchNetworkPolicy();
    Task<PushReminderConfig> fetchPushReminderConfig();
    Task<AppRatingConfig> fetchAppRatingConfig();
    Task<CabinetLinksConfig> fetchCabinetLinksConfig();
    /// The addresses of the service's own VPN servers.
    Task<QStringList> fetchVpnInfraIPs();
    Task<VersionGateConfig> versionGate(QString platform);
    Task<QJsonObject> reserveSpeedTest();
    Task<QJsonObject> reportSpeedTest(QJsonObject result);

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

    Task<> tell(QString path, QJsonObject report);
    template <class Body> Task<AuthResponse> signInWith(QString path, Body body, IdentitySignIn options);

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
