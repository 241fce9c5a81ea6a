#pragma once

#include "Platform/tasks/TaskOwner.h"
#include "Platform/time/Clock.h"
#include "TAVIONE/connection/traffic/TrafficCheck.h"

class VPNManager;

/// Tells the service about the connection: series of attempts, their results, and ended sessions. Nothing here
/// changes the connection, and nothing fails.
class ConnectReporter {
public:
    explicit ConnectReporter(VPNManager &manager) : manager_(manager) {}

    /// Begins a series of attempts, unless one is running. TunnelRecovery::finishBurst() finishes it.
    void beginConnectSeries();
    void finishConnectSeries(const QString &result, const std::optional<QString> &reason);

    /// What set off the connect: "manual", "auto" or "reconnect".
    QString connectTrigger() const;

    struct Result {
        /// How the attempt ended: "usable", "no_traffic" or "failed".
        QString result;
        std::optional<QString> reason;
        QJsonObject fields;
        QString host;
        /// The time since the start of the attempt.
        Seconds seconds = 0s;
        QString trigger;
    };
    void reportConnectResult(const Result &result);
    /// Reports the tunnel's own verdict on its start, if one waits.
    void reportExtensionConnectResult();

    /// Reports an attempt that has ended without a tunnel.
    void reportConnectFailed(const QString &endedAs);
    /// Reports a tunnel that has come up, once the check of its traffic, if there is one, is over.
    void reportConnectOutcome(std::optional<Task<TrafficCheck>> check);
    /// Reports a change of route, direct or through a relay, since the last tunnel.
    void noteConnectedRoute();
    /// Reports that the person was shown a notice: "no_internet", "no_connection" or "other_vpn".
    void reportConnectNotice(const QString &kind, const QString &reason, std::optional<qint64> waitMs = {});
    /// Sends the event "endpoint_failover", with the facts of the network added.
    static void reportFailover(const QString &result, const std::optional<QString> &detail, QJsonObject facts = {});
    /// What the probe of the last failed attempt's relay found. A connect empties it.
    QJsonObject lastRelayPhaseFields;

    void sessionBegan();
    /// Reports the end of the tunnel's session, if one had begun.
    void reportZuriruEnded();

    /// Reports a connect that could not start for lack of the VPN permission.
    void trackPermissionDenied(const QString &errorCode);
    /// Reports a connect that could not start for any reason but the VPN permission.
    void trackConnectFailure(const QString &reason, const QString &errorCode);

private:
    void addEntryFacts(QJsonObject &facts) const;
    QString systemError() const;
    void reportAfterRelayProbe(const QString &relay, QJsonObject facts, Result result);
    void reportFailedConnectOutcome(const QJsonObject &facts, const Result &result);
    void sendVpnFailureReport(const QString &type, const std::optional<QString> &reason, const QString &errorCode);

    VPNManager &manager_;
    std::optional<double> sessionStartedAt_;
    std::optional<QString> lastConnectedRoute_;
    Timer seriesEcho_;
    TaskOwner tasks_;
};
