#pragma once

#include "Platform/tasks/Task.h"
#include "TAVIONE/connection/ConnectRequest.h"

class VPNManager;
struct EntryPick;

/// The configuration that a connect is going to raise.
struct ChosenConfig {
    QString config;
    /// Where the configuration is from, for reports.
    QString source;
    bool wasFetched = false;
    std::optional<QString> servedGroup;
    /// The configuration is the service channel's, raised only to get the person's lost one back.
    bool isConfigLost = false;
};

/// Finds one attempt's configuration: its entry, a stored one, a fresh one, and when none comes, whatever there is.
/// A person who has one of their own is never moved to the service channel.
class ConfigChoice {
public:
    /// `throwIfUnwanted` is called after every wait, so that an attempt which is over leaves no trace.
    ConfigChoice(VPNManager &manager, const ConnectRequest &request, std::function<void()> throwIfUnwanted);

    /// Returns the configuration to raise. When there is none, throws the fetch's error or personalConfigUnavailable.
    Task<ChosenConfig> choose(std::optional<EntryPick> pick);

private:
    bool mayUse(const std::optional<QString> &config) const;
    bool leadsToChoice(const QString &config) const;
    std::optional<ChosenConfig> cached() const;
    Task<ChosenConfig> fresh();
    Task<ChosenConfig> fallBack(std::exception_ptr error, bool hasSkippedCache);
    Task<ChosenConfig> serviceChannel(std::exception_ptr error);

    VPNManager &manager_;
    const ConnectRequest request_;
    const std::function<void()> throwIfUnwanted_;
    /// The stored configurations were those of another location when the attempt began.
    const bool isStale_;
};
