#pragma once

#include "Platform/tasks/TaskOwner.h"
#include "Platform/time/Clock.h"
#include "TAVIONE/connection/traffic/TrafficCheck.h"

class VPNManager;

/// What the service is told of the connection: series of attempts, their results, and ended sessions. Nothing here
/// changes the connection, and nothing fails.
class ConnectReporter {
public:
    explicit ConnectReporter(VPNManager &manager) : manager_(manager) {}

    /// Unless one is running. It is finished by TunnelRecovery::finishBurst().
    void beginConnectSeries();
    void finishConnectSeries(const QString &result, const std::optional<QString> &reason);

    /// "manual", "auto" or "reconnect".
    QString connectTrigger() const;

    struct Result {
        /// "usable", "no_traffic" or "failed".
        QString result;
        std::optional<QString> reason;
        QJsonObject fields;
        QString host;
        /// Since the start of the attempt.
        Seconds seconds = 0s;
        QString trigger;
    };
    void reportConnectResult(const Result &result);
    /// The tunnel's own verdict on its start, if one waits.
    void reportExtensionConnectResult();

    /// An attempt has ended without a tunnel.
    void reportConnectFailed(const QString &endedAs);
    /// A tunnel has come up; told when the check of its traffic, if there is one, is over.
    void reportConnectOutcome(std::optional<Task<TrafficCheck>> check);
    /// Tells when the tunnel takes another route than the last one, direct or through a relay.
    void noteConnectedRoute();
    /// The person was shown "no_internet", "no_connection" or "other_vpn".
    void reportConnectNotice(const QString &kind, const QString &reason, std::optional<qint64> waitMs = {});
    /// "endpoint_failover", with the facts of the network.
    static void reportFailover(const QString &result, const std::optional<QString> &detail, QJsonObject facts = {});
    /// What the probe of the last failed attempt's relay found. A connect empties it.
    QJsonObject lastRelayPhaseFields;

    void sessionBegan();
    /// If one had begun.
    void reportZuriruEnded();

    /// A connect could not start, for lack of the permission or for another reason.
    void trackPermissionDenied(const QString &errorCode);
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
