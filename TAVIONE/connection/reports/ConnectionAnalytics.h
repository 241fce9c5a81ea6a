#pragma once

#include "Platform/tasks/TaskOwner.h"
#include "Platform/time/Clock.h"

/// Tells the analytics and the rating prompt of the connection's ups and downs.
class ConnectionAnalytics {
public:
    static ConnectionAnalytics &shared();

    void trackConnectAttempt();
    /// Logs that the tunnel is up, and counts it towards the rating prompt if it is still up half a minute later.
    void countConnectionForRating();
    /// Logs the end of a connection; `reason` is "manual" or "unexpected".
    void trackDisconnect(const QString &reason);

    void trackPermissionDenied(const QString &errorCode);
    void trackConnectFailure(const QString &reason, const QString &errorCode);

private:
    void noteBadMoment();

    /// When the attempt began and when the tunnel came up, on the uptime clock.
    std::optional<Seconds> attemptedAt_, connectedAt_;
    Timer stability_;
    TaskOwner tasks_;
};
