#include "TAVIONE/connection/recovery/NetworkWait.h"

#include "Platform/tasks/Timing.h"
#include "TAVICore/brand/BrandConfig.h"
#include "TAVICore/log/AppLogger.h"
#include "TAVICore/network/NetworkMonitor.h"
#include "TAVICore/reachability/ReachabilityProbe.h"
#include "TAVIONE/connection/VPNManager.h"
#include "TAVIONE/connection/entries/EntryChooser.h"
#include "TAVIONE/connection/flow/ConnectFlow.h"
#include "TAVIONE/connection/recovery/TunnelRecovery.h"
#include "TAVIONE/connection/reports/ConnectReporter.h"
#include "TAVIONE/connection/reports/Facts.h"
#include "TAVIONE/connection/restricted/RestrictedNetworkDetector.h"
#include "TAVIONE/network/NetworkInfo.h"

static constexpr auto longestWait = 5s;
static constexpr auto uplinkPatience = 10s;

bool NetworkWait::hasNoPath()
{
    const auto &monitor = NetworkMonitor::shared();
    return monitor.hasMeasuredPath && !monitor.isConnected;
}

bool NetworkWait::deviceOffline() const
{
    return hasNoPath() && (!networkProvenAt_ || Clock::shared().uptime() - *networkProvenAt_ >= 10s);
}

void NetworkWait::networkChanged()
{
    networkProvenAt_.reset();
    networkChangedAt_ = Clock::shared().uptime();
}

QString NetworkWait::networkKind() const
{
    const auto &series = manager_.recovery().burst.series;
    return series ? series->net : NetworkInfo::shared().lastingKind();
}

QString NetworkWait::currentNetworkKind() const
{
    return NetworkInfo::memoryLabel(networkKind());
}

/// Waits until there is a network, the time is up, or somebody has connected or disconnected since `generation`.
Task<Seconds> NetworkWait::waitForNetwork(int generation)
{
    constexpr auto step = 0.25s;
    const Seconds start = Clock::shared().uptime();
    TaskOwner proof;
    proof.start(proveNetwork());
    const auto isCurrent = [&] { return manager_.flow().connectGeneration() == generation; };
    while (deviceOffline() && isCurrent() && Clock::shared().uptime() - start < longestWait) {
        // Whoever overtakes a connect cancels it, and waits for its end.
        if (!co_await sleep(step) && isCurrent())
            co_await sleepThrough(step);
    }
    co_return Clock::shared().uptime() - start;
}

Task<> NetworkWait::proveNetwork()
{
    while (deviceOffline()) {
        const Seconds next = Clock::shared().uptime() + 1s;
        co_await askForProof();
        co_await sleep(std::max<Seconds>(0s, next - Clock::shared().uptime()));
    }
}

Task<bool> NetworkWait::askForProof()
{
    const QString url = BrandConfig::current().apiBaseURL + "/vpn/alive";
    if (co_await ReachabilityProbe::probe(url, 2s, 0s) != ReachabilityVerdict::reachable)
        co_return false;
    networkProvenAt_ = Clock::shared().uptime();
    co_return true;
}

Task<bool> NetworkWait::isUplinkThere()
{
    const QUrl service(BrandConfig::current().apiBaseURL);
    auto hosts = RestrictedNetworkDetector::shared().canaries;
    hosts << RawReachability::Target{service.host(QUrl::FullyEncoded), quint16(service.port(443))};
    return RawReachability::anyReachable(hosts, 2s, Route::OutsideTunnel);
}

bool NetworkWait::mayUplinkCome() const
{
    const auto &series = manager_.recovery().burst.series;
    return series
        && Clock::shared().uptime() - std::max(series->startedAt, networkChangedAt_.value_or(0s)) < uplinkPatience;
}

Task<> NetworkWait::waitForUplink()
{
    while (mayUplinkCome() && !co_await isUplinkThere() && co_await sleep(1s)) {}
}

Task<> NetworkWait::prepareNextAttempt(Task<> preparation, int generation)
{
    const auto running = tasks_.start(preparation);
    setAwaiting(true);
    while (!running.isDone() && manager_.status->isDown() && manager_.flow().connectGeneration() == generation
           && co_await sleep(0.25s)) {}
    setAwaiting(false);
    running.cancel();
}

/// Shows a connect that waits for the network as "connecting".
void NetworkWait::setAwaiting(bool isAwaiting)
{
    waits_ += isAwaiting ? 1 : -1;
    manager_.entries().refreshWalkingFlag();
}

Task<NetworkWait::Path> NetworkWait::connectWaitForPath(QString label, int generation)
{
    if (!deviceOffline())
        co_return Path::present;
    setAwaiting(true);
    lastNetworkWaitMs_ = wholeMs(co_await waitForNetwork(generation));
    const bool isLive = manager_.flow().connectGeneration() == generation;
    AppLogger::vpn.error("connect (%s): waited %ld ms for the path → %s, live=%s", label, *lastNetworkWaitMs_,
                         deviceOffline() ? "no internet" : "network is there", isLive);
    setAwaiting(false);
    co_return !isLive ? Path::superseded : deviceOffline() ? Path::noInternet : Path::present;
}

Task<std::optional<Seconds>> NetworkWait::walkWaitForNetwork(QString label)
{
    const int generation = manager_.flow().connectGeneration();
    const Seconds waited = deviceOffline() ? co_await waitForNetwork(generation) : 0s;
    if (waited >= 0.25s) {
        AppLogger::vpn.error("Walk (%s): waited %ld ms for the network (offline now: %s)", label, wholeMs(waited),
                             deviceOffline());
    }
    if (!manager_.recovery().isStillWanted(generation))
        co_return std::nullopt;
    if (auto &series = manager_.recovery().burst.series; series && waited >= 1s)
        series->offline += waited;
    if (!deviceOffline())
        co_return waited;

    AppLogger::vpn.error("Walk (%s): no network for %ld s → no internet, not a failed entry", label,
                         qint64(waited.count()));
    lastNetworkWaitMs_ = wholeMs(waited);
    retryAfterNoNetwork("walk", {});
    co_return std::nullopt;
}

void NetworkWait::retryAfterNoNetwork(const QString &stage, const ConnectRequest &request)
{
    manager_.recovery().stopBurst("no_network");
    if (!connectIsNetworkRetry) {
        manager_.reporter().reportConnectNotice("no_internet", stage, lastNetworkWaitMs_);
        manager_.noInternetNoticeToken = manager_.noInternetNoticeToken + 1;
    }
    cancelNetworkRetry();
    // The service channel is raised for a caller that waits for it, and is no wish to be connected.
    if (!request.serviceChannelAuthorized)
        networkRetryTask_ = tasks_.start(retryWhenBack());
}

Task<> NetworkWait::retryWhenBack()
{
    while (co_await sleep(5s)) {
        if (manager_.status.get() == VPNStatus::connected || manager_.isSwitchedOff()) {
            cancelNetworkRetry();
            co_return;
        }
        // A start of the widget's may be failing for the same reason.
        if (manager_.status->isActive() || manager_.entries().entryWalk() || manager_.flow().isConnectInFlight())
            continue;
        if (deviceOffline())
            co_await askForProof();
        if (!deviceOffline() && !co_await isCancelled())
            retryNow();
    }
}

bool NetworkWait::retryNow()
{
    if (!isRetryWaiting() || manager_.status->isActive())
        return false;
    AppLogger::vpn.info("No-network retry: the network is back → connecting");
    tasks_.start([this, generation = manager_.flow().connectGeneration()]() -> Task<> {
        if (!manager_.flow().isUndisturbedSince(generation))
            co_return;
        connectIsNetworkRetry = true;
        co_await manager_.recovery().tryConnect({.automatic = true});
        connectIsNetworkRetry = false;
    });
    cancelNetworkRetry();
    return true;
}
