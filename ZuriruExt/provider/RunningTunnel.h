#pragma once

#include "ZuriruExt/assignment/AssignmentPoller.h"
#include "ZuriruExt/channel/ServiceChannelWatch.h"
#include "ZuriruExt/watch/ZuriruFirstByteWatcher.h"
#include "ZuriruExt/watch/ZuriruLivenessMonitor.h"
#include "ZuriruExt/watch/ZuriruNetworkMonitor.h"

class TunnelHost;
struct StartConfiguration;

/// All that watches over a tunnel that is up. It lives from the engine's start to the stop, so nothing of one run
/// can act on the next.
class RunningTunnel {
public:
    RunningTunnel(TunnelHost &host, const StartConfiguration &raised, Seconds startedUptime);

    void sleep();
    void wake();
    /// The engine has lost the tunnel for good, and names no error.
    void engineGaveUp();

private:
    void startServiceChannelHeartbeat();
    Task<> cancelAfterAsking();

    TunnelHost &host_;
    QString config_;
    bool giveUpHandled_ = false;
    ZuriruLivenessMonitor liveness_;
    ZuriruNetworkMonitor network_;
    AssignmentPoller poller_;
    ServiceChannelWatch channelWatch_;
    std::optional<ZuriruFirstByteWatcher> firstByte_;
    Timer heartbeat_;
    Timer confirmation_;
    TaskOwner tasks_;
};
