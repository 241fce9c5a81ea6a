#pragma once

#include "Platform/values/Observation.h"
#include "TAVICore/account/AccountEpoch.h"
#include "TAVIONE/telemetry/EventUpload.h"

/// Sends the service the waiting reports, as far as the person has consented, tells it whether the desktop shows
/// notifications, and gives it the push token, where there is one. Push messages arrive here.
class HostedManager {
public:
    /// The defaults that hold the push token, and whether the service has it.
    static constexpr auto tokenKey = "fcm_token";
    static constexpr auto isRegisteredKey = "fcm_token_registered";

    static HostedManager &shared();

    /// Starts the upload of events at launch, and from then on reports whenever the person comes back.
    void configure();
    /// Starts sending events and reports, once the person has consented.
    void enableAnalyticsCollection();

    /// Asks for the permission if it is undecided, and tracks the result. `source` names who asks, such as "gate".
    Task<> requestNotificationPermission(QString source);
    /// Reports the permission if it differs from the one last reported. Does nothing while nobody is signed in.
    Task<> reportPushPermissionIfChanged();

    /// Asks the push service for a token, and passes that on to the service.
    void registerForRemoteNotifications();
    /// Registers this installation with the service, under the push token or an empty one. Throws APIError.
    static Task<> registerDevice();
    /// Forgets the push token, until the next registration brings one.
    static void deleteToken();

private:
    void appDidBecomeActive();
    void didRegister(const QByteArray &deviceToken);
    void didFailToRegister(const std::exception_ptr &error);
    /// Sends the token if the service has never got it.
    Task<> retryPendingToken();
    /// Sends the token, if there is one and somebody is signed in.
    Task<> retryTokenRegistration();
    static void handleBackgroundPush(const QJsonObject &message);
    /// Follows the link of a notification that the person has clicked.
    static void handleTap(const QJsonObject &message);

    bool isConfigured_ = false;
    bool isRegistrationFailureReported_ = false;
    /// The token that is on its way to the service, and for whom.
    std::optional<std::pair<QString, AccountEpoch>> sending_;
    EventUpload upload_;
    Observation activation_, messages_, taps_;
    TaskOwner tasks_;
};
