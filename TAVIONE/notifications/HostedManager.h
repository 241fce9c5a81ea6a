#pragma once

#include "Platform/values/Observation.h"
#include "TAVIONE/telemetry/EventUpload.h"

/// Sends the service the waiting reports, as far as the person has consented, and tells it whether the desktop shows
/// notifications. No push service reaches this desktop, so there is never a push token.
class HostedManager {
public:
    static HostedManager &shared();

    /// Starts the upload of events at launch, and from then on reports whenever the person comes back.
    void configure();
    /// Starts sending events and reports, once the person has consented.
    void enableAnalyticsCollection();

    /// Asks for the permission if it is undecided, and tracks the result. `source` names who asks, such as "gate".
    Task<> requestNotificationPermission(QString source);
    /// Reports the permission if it differs from the one last reported. Does nothing while nobody is signed in.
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
