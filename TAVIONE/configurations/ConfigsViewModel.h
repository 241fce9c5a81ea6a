#pragma once

#include "Platform/tasks/TaskOwner.h"
#include "Platform/time/Clock.h"
#include "Platform/values/Observation.h"
#include "TAVICore/usage/Usage.h"
#include "TAVIONE/configurations/VPNConfig.h"

/// The configurations that the person can connect with, with the chosen one, their latency and the account's usage.
/// Each screen that lists them has one.
class ConfigsViewModel : public QObject {
    Q_OBJECT

public:
    ConfigsViewModel();

    const QList<VPNConfig> &configs() const { return configs_; }
    const std::optional<VPNUsageStats> &usageStats() const { return usageStats_; }
    /// Whether a load is running that began with nothing to show.
    bool isLoading() const { return loadingLimit_.has_value(); }
    /// Whether the last load found nothing to show.
    bool hasError() const { return hasError_; }
    /// The latencies in milliseconds, by protocol id; -1 where the node didn't answer.
    const QMap<QString, int> &pingResults() const { return pingResults_; }
    bool isPingRunning() const { return isPingRunning_; }

    /// Shows the stored configurations at once, then fetches the account's usage.
    TaskOwner::Started<void> loadConfigs();
    TaskOwner::Started<void> measurePings();
    /// Chooses the row that the panel's next press connects with.
    void selectProtocol(const QString &protocolId, const QString &profileId);
    void deleteConfig(const QString &id);
    /// Sets whether the list reloads when the stored sources or the account change.
    void setObserving(bool observing);

Q_SIGNALS:
    void changed();

private:
    Task<> loadUsageStats();
    void rebuildConfigs();
    Task<> measure();

    QList<VPNConfig> configs_;
    std::optional<QString> selectedProtocolId_;
    std::optional<VPNUsageStats> usageStats_;
    std::optional<Timer> loadingLimit_;
    bool hasError_ = false;
    QMap<QString, int> pingResults_;
    bool isPingRunning_ = false;
    std::vector<Observation> observations_;
    TaskOwner tasks_;
};
