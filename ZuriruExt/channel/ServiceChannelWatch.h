#pragma once

#include "TAVICore/tunnel/TunnelRecords.h"
#include "ZuriruExt/channel/PersonalConfigFetcher.h"

/// Keeps a running tunnel within the window of the service channel. Every tunnel has one from its start to its stop,
/// which looks in the next turn of the loop and then every 20 s.
class ServiceChannelWatch {
public:
    /// `cancel` is called once at most, and ends the tunnel with the error "VPN unavailable".
    ServiceChannelWatch(const QString &raisedConfig, ClientPolicy::Log log, std::function<void()> cancel);

private:
    Task<> watch();
    /// True when the tunnel must end.
    bool serviceChannelPeriodicCheck();
    void restoreMarks() const;

    QString raisedConfig_;
    ServiceChannelMarks raisedMarks_;
    ClientPolicy::Log log_;
    std::function<void()> cancel_;
    PersonalConfigFetcher fetcher_;
    TaskOwner tasks_;
};
