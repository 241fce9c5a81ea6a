#include "TAVIONE/connection/flow/ConnectFlow.h"

#include "Platform/tasks/Timing.h"
#include "TAVICore/brand/ServiceAccount.h"
#include "TAVICore/log/AppLogger.h"
#include "TAVICore/tunnel/TunnelRecords.h"
#include "TAVIONE/connection/VPNConnectionClock.h"
#include "TAVIONE/connection/VPNManager.h"
#include "TAVIONE/connection/channel/ServiceChannel.h"
#include "TAVIONE/connection/flow/ConnectAttempt.h"
#include "TAVIONE/connection/profile/TunnelProfile.h"
#include "TAVIONE/connection/recovery/TunnelRecovery.h"
#include "TAVIONE/connection/reports/ConnectionAnalytics.h"
#include "TAVIONE/connection/traffic/TrafficWatch.h"

namespace {

/// How long the engine may take to confirm a stop, and how long a caller waits for that.
constexpr auto stopLimit = 3s;
constexpr auto waitLimit = 5s;
constexpr auto pauseAfterWait = 0.5s;

} // namespace

ConnectFlow::ConnectFlow(VPNManager &manager) : manager_(manager), engine_(manager) {}

ConnectFlow::~ConnectFlow() = default;

bool ConnectFlow::isUndisturbedSince(int generation) const
{
    return generation == generation_ && !manager_.isSwitchedOff();
}

bool ConnectFlow::isConnectCommitted() const
{
    return attempt_ && attempt_->isCommitted();
}

bool ConnectFlow::followsAccount() const
{
    return !ImportedSource::stored() && !manager_.isOnServiceChannel();
}

void ConnectFlow::nextGeneration()
{
    ++generation_;
    running_.cancel();
    engine_.stopWatchingStart();
}

Task<bool> ConnectFlow::connect(ConnectRequest request)
{
    AppLogger::vpn.info("connect() called, protocol=trusttunnel, status=%s, locationSwitch=%s",
                        manager_.status->displayText(), request.isLocationSwitch);
    // The protected source has no address until the service has named one.
    if (request.profileSubscriptionUrl == "")
        request.profileSubscriptionUrl.reset();
    if (!request.serviceChannelAuthorized && isServiceAccountConfig(request.profileSubscriptionUrl.value_or(""))) {
        AppLogger::vpn.error("connect(): profile URL is the SERVICE credential and nobody asked the gate — using the "
                             "protected profile's own configs");
        request.profileSubscriptionUrl.reset();
    }
    if (!request.isPress())
        request.profileSubscriptionUrl = ImportedSource::stored();
    if (!request.isPress() && manager_.isSwitchedOff()) {
        AppLogger::vpn.info("connect(automatic) IGNORED — the person turned VPN off");
        co_return false;
    }
    if (!request.isPress() && attempt_ && attempt_->isWanted()) {
        AppLogger::vpn.error("connect() IGNORED — already in flight");
        co_return false;
    }

    auto &network = manager_.recovery().network;
    manager_.connectGaveUp = false;
    connectTriggerHint = request.automatic ? "auto" : "manual";
    network.cancelNetworkRetry();
    if (!request.automatic)
        network.connectIsNetworkRetry = false;
    if (request.isPress() && attempt_ && attempt_->join(request))
        co_return co_await Task<bool>(running_);

    nextGeneration();
    if (request.isPress()) {
        // The old switch-off is cleared at once, so that any that is found later is a newer one.
        manager_.setSwitchedOff(false);
        manager_.recovery().beginBurst();
        if (!request.serviceChannelAuthorized)
            ImportedSource::note(request.profileSubscriptionUrl);
    }
    const auto attempt = attempt_ = std::make_shared<ConnectAttempt>(manager_, engine_, request, generation_);
    const auto running = running_ = tasks_.start(run(attempt, running_));
    // Recovery cancels its own tasks as it goes, so only a press is given up with its caller's task.
    if (request.isPress()) {
        try {
            co_return co_await running;
        } catch (const TaskCancelled &) {
            attempt->giveUp();
            running.cancel();
        }
    }
    co_await running.ended();
    co_return running.result();
}

Task<bool> ConnectFlow::run(std::shared_ptr<ConnectAttempt> attempt, Task<bool> previous)
{
    co_await previous.ended();
    previous = {};
    const auto outcome = attempt->run();
    co_await outcome.ended();
    if (attempt_ == attempt) {
        attempt_.reset();
        engine_.release();
    }
    co_return outcome.result();
}

void ConnectFlow::disconnect(bool userInitiated, const std::optional<QString> &cutWhy, std::source_location caller)
{
    nextGeneration();
    auto &recovery = manager_.recovery();
    auto &traffic = manager_.traffic();
    if (manager_.status.get() == VPNStatus::connecting)
        recovery.burst.noteCut(userInitiated ? ConnectBurst::Cut::user : ConnectBurst::Cut::app, cutWhy, caller);
    if (manager_.status->isActive())
        ConnectionAnalytics::shared().trackDisconnect("manual");
    manager_.isManualDisconnect = true;
    if (userInitiated) {
        manager_.noteSwitchOff();
        recovery.finishBurst("cancelled", "user");
        recovery.network.cancelNetworkRetry();
        traffic.forget();
        manager_.channel().personSwitchedOff();
        recovery.drops.reset();
    }
    isSwitching = false;
    recovery.drops.stop();
    traffic.health.stopMonitoring();
    traffic.ping.stop();

    manager_.setDesiredConnected(false, "disconnect()");
    manager_.profile().onDemand.disableOnDemand(false);
    const bool hasTunnel = manager_.profile().stopTunnel() || TrustZuriruService::shared().stop();
    manager_.setStatus(VPNStatus::disconnecting);
    if (!hasTunnel && manager_.status.get() == VPNStatus::disconnecting)
        return forceDown();
    stopLimit_ = Clock::shared().after(stopLimit, [this] {
        if (manager_.status.get() != VPNStatus::disconnecting)
            return;
        AppLogger::vpn.error("disconnect: TrustZuriru timeout — force resetting to disconnected");
        forceDown();
    });
}

void ConnectFlow::forceDown()
{
    manager_.recovery().hold.beginPlannedTeardownHold(false);
    VPNConnectionClock::shared().stopConnectionTimer();
}

Task<> ConnectFlow::disconnectAndWait(std::source_location caller)
{
    if (manager_.status->isDown()) {
        AppLogger::vpn.info("disconnectAndWait: already disconnected");
        co_return;
    }
    if (manager_.status.get() != VPNStatus::disconnecting)
        disconnect(false, {}, caller);
    const int generation = generation_;
    if (co_await manager_.waitForStatus(VPNStatus::disconnected, waitLimit)) {
        AppLogger::vpn.info("disconnectAndWait: successfully disconnected");
    } else if (generation == generation_) {
        AppLogger::vpn.error("disconnectAndWait: timed out — force resetting to disconnected (was: %s)",
                             manager_.status->displayText());
        manager_.recovery().drops.wasConnected = false;
        forceDown();
    }
    co_await sleepThrough(pauseAfterWait);
}

Task<bool> ConnectFlow::reconnect(QString why, ReconnectOptions options, std::source_location caller)
{
    if (!manager_.recovery().isStillWanted(generation_))
        co_return false;
    AppLogger::vpn.info("Reconnecting (%s)", why);
    auto &drops = manager_.recovery().drops;
    const bool wasUp = drops.wasConnected && !manager_.isCheckingTraffic();
    disconnect(false, options.cutWhy, caller);
    manager_.recovery().noteStart();
    // A move that fails is a drop, unless the check after its connect has condemned the old tunnel.
    if (wasUp)
        drops.tunnelMoves();
    const auto raising = tasks_.start(raiseAgain(why, options, generation_));
    co_await raising.ended();
    co_return raising.result();
}

Task<bool> ConnectFlow::raiseAgain(QString why, ReconnectOptions options, int generation)
{
    co_await manager_.waitForStatus(VPNStatus::disconnected, waitLimit);
    try {
        if (options.whileDown && isUndisturbedSince(generation))
            co_await options.whileDown();
        if (!manager_.recovery().isStillWanted(generation))
            co_return false;
        ++generation;
        if (co_await connect(options.request))
            co_return true;
    } catch (...) {
        AppLogger::vpn.error("Reconnect (%s) failed: %s", why, std::current_exception());
    }
    auto &recovery = manager_.recovery();
    if (generation_ <= generation && recovery.isStillWanted(generation_)) {
        manager_.profile().onDemand.restoreDesiredStateAfterFailedSwitch();
        if (recovery.drops.wasConnected && !manager_.channel().isOnBundledServiceAccount())
            recovery.drops.bringBack("The move has failed — raising the tunnel again");
    }
    co_return false;
}

void ConnectFlow::abandonEngine()
{
    engine_.stopWatchingStart();
    TrustZuriruService::shared().reset();
    engine_.observeEngineStatus();
}
