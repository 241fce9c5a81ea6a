#pragma once

#include <QJsonObject>

/// The moments of use that are worth counting. There is no analytics client on this desktop: they go to the log, and
/// some to the service as stages or client events.
struct AnalyticsService {
    /// Whether the person has agreed that events and stages leave the computer.
    static bool hasConsent();
    static void log(const QString &event, const QJsonObject &parameters = {});

    static void logAPIError(const QString &endpoint, int statusCode);

    static void logAuthTapped(const QString &method);
    static void logAuthSuccess(const QString &method);
    /// Records a sign-in that didn't succeed. The reason, such as "cancelled" or "failed", is the event's result.
    static void logAuthFailure(const QString &method, const QString &reason, const std::optional<QString> &detail = {});

    static void logConnectAttempted(const QString &protocol);
    static void logConnected(const QString &protocol, const QString &serverCountry, qint64 connectionTimeMs);
    static void logConnectFailed(const QString &reason, const QString &errorCode, const QString &protocol);
    static void logPermissionDenied(const std::optional<QString> &errorCode);
    static void logRepairConnection(const QString &result, bool wasConnected);
};

/// Lets the rating prompter log its decisions, and fetches its settings ahead of their use. The launch calls it.
void setUpAppRatingPrompter();
