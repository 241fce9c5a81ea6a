#pragma once

#include "Platform/values/Observation.h"
#include "TAVIONE/telemetry/EventUpload.h"

/// Sees to it that the service hears what waits for it, as far as the person has consented, and whether the desktop
/// shows notifications. No push service reaches this desktop, so there is never a push token.
class HostedManager {
public:
    static HostedManager &shared();

    /// At launch. From then on it does its rounds whenever the person comes back to the application.
    void configure();
    /// The person has just consented.
    void enableAnalyticsCollection();

    /// The source says who asks: "gate".
    Task<> requestNotificationPermission(QString source);
    /// Waits for a sign-in.
    Task<> reportPushPermissionIfChanged();
    void registerForRemoteNotifications();
    /// Forgets a token that an installation elsewhere has left in the settings.
    static void deleteToken();

private:
    void appDidBecomeActive();

    bool isConfigured_ = false;
    bool isRegistrationFailureReported_ = false;
    EventUpload upload_;
    Observation activation_;
    TaskOwner tasks_;
};
