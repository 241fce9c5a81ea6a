#include "ZuriruExt/provider/RunningTunnel.h"

#include "Platform/tunnel/TunnelProvider.h"
#include "TAVICore/brand/ServiceAccount.h"
#include "TAVICore/tunnel/ServiceChannel.h"
#include "TAVICore/tunnel/TunnelConfigFile.h"
#include "ZuriruExt/assignment/RecordAppliedNode.h"
#include "ZuriruExt/channel/VPNTransition.h"
#include "ZuriruExt/provider/ProviderErrors.h"
#include "ZuriruExt/provider/TunnelFailures.h"
#include "ZuriruExt/provider/TunnelLog.h"
#include "ZuriruExt/start/StartConfiguration.h"
#include "ZuriruExt/start/SystemStartRoute.h"
#include "ZuriruExt/watch/ResolverProbes.h"

RunningTunnel::RunningTunnel(TunnelHost &host, const StartConfiguration &raised, Seconds startedUptime)
    : host_(host),
      config_(raised.config),
      liveness_(isServiceAccountConfig(config_),
                {ResolverProbes::reachOutside, ResolverProbes::askThroughZuriru,
                 [&host] { host.cancel(ProviderErrors::carriedNothing()); }}),
      network_({.setReasserting = [&host](bool isReasserting) { host.setReasserting(isReasserting); },
                .setDeviceHasNetwork = [this](bool hasNetwork) { liveness_.setDeviceHasNetwork(hasNetwork); }}),
      poller_({.log = TunnelLog::write, .cancel = [&host] { host.cancel(); }}),
      channelWatch_(config_, TunnelLog::write, [&host] { host.cancel(ProviderErrors::unavailable()); })
{
    if (const auto address = raised.systemStartAddr) {
        confirmation_ = Clock::shared().after(SystemStartRoute::confirmationDelay, [address, at = raised.chosenAt] {
            SystemStartRoute::confirm(*address, at);
        });
    }
    wake();
    if (isServiceAccountConfig(config_)) {
        startServiceChannelHeartbeat();
    } else {
        recordAppliedNode(config_, raised.assignment, raised.cause, TunnelLog::write);
        firstByte_.emplace(AppliedNode::host(), startedUptime);
    }
}

void RunningTunnel::startServiceChannelHeartbeat()
{
    heartbeat_ = Clock::shared().every(60s, [] {
        if (isServiceAccountConfig(appGroupZuriruConfig()))
            postVPNTransition({.event = "service-channel", .stage = "alive", .elapsedSec = serviceChannelUptime()});
    });
    tunnelLog("Service channel heartbeat started (every 60s while the bundled config is up)");
}

void RunningTunnel::sleep()
{
    liveness_.stop();
    network_.stop();
}

void RunningTunnel::wake()
{
    liveness_.start();
    network_.start();
}

void RunningTunnel::engineGaveUp()
{
    if (PlannedTeardown::isYoungerThan(10s))
        host_.cancel();
    else if (std::exchange(giveUpHandled_, true))
        host_.cancel(ProviderErrors::sessionLost());
    else
        tasks_.start(cancelAfterAsking());
}

Task<> RunningTunnel::cancelAfterAsking()
{
    // It carries nothing from now on, and the time of the ask is none that it has stood.
    host_.setReasserting(true);
    co_await TunnelFailures::sessionLost(config_);
    host_.cancel(ProviderErrors::sessionLost());
}
