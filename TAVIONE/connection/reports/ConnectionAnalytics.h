#pragma once

#include "Platform/tasks/TaskOwner.h"
#include "Platform/time/Clock.h"

/// What the connection's ups and downs mean to the analytics and to the rating prompt.
class ConnectionAnalytics {
public:
    static ConnectionAnalytics &shared();

    void trackConnectAttempt();
    /// The tunnel is up. If it stays so for half a minute, that is a good moment.
    void countConnectionForRating();
    /// "manual" or "unexpected".
    void trackDisconnect(const QString &reason);

    void trackPermissionDenied(const QString &errorCode);
    void trackConnectFailure(const QString &reason, const QString &errorCode);

private:
    void noteBadMoment();

    /// In uptime.
    std::optional<Seconds> attemptedAt_, connectedAt_;
    Timer stability_;
    TaskOwner tasks_;
};
