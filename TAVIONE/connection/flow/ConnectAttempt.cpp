#include "TAVIONE/connection/flow/ConnectAttempt.h"

#include "Platform/tasks/Timing.h"
#include "TAVICore/api/APIError.h"
#include "TAVICore/brand/ServiceAccount.h"
#include "TAVICore/catalogue/VPNEntries.h"
#include "TAVICore/credentials/SharedAuthKeychain.h"
#include "TAVICore/events/ClientEventQueue.h"
#include "TAVICore/log/AppLogger.h"
#include "TAVICore/tunnel/TrustZuriruError.h"
#include "TAVICore/tunnel/TunnelConfigFile.h"
#include "TAVICore/tunnel/ZuriruEntryRecord.h"
#include "TAVIONE/connection/ConnectFailureText.h"
#include "TAVIONE/connection/VPNConnectionClock.h"
#include "TAVIONE/connection/VPNManager.h"
#include "TAVIONE/connection/VPNManagerError.h"
#include "TAVIONE/connection/channel/ServiceChannel.h"
#include "TAVIONE/connection/config/PersonalConfig.h"
#include "TAVIONE/connection/entries/EntryChooser.h"
#include "TAVIONE/connection/flow/ConfigChoice.h"
#include "TAVIONE/connection/flow/ConnectFlow.h"
#include "TAVIONE/connection/flow/TrustZuriruService.h"
#include "TAVIONE/connection/flow/ZuriruLogs.h"
#include "TAVIONE/connection/location/LocationSwitchCoordinator.h"
#include "TAVIONE/connection/location/UserGeoRefresher.h"
#include "TAVIONE/connection/location/VPNLocationService.h"
#include "TAVIONE/connection/profile/TunnelProfile.h"
#include "TAVIONE/connection/recovery/TunnelRecovery.h"
#include "TAVIONE/connection/reports/ConnectReporter.h"
#include "TAVIONE/connection/reports/ConnectionAnalytics.h"
#include "TAVIONE/connection/reports/Facts.h"
#include "TAVIONE/connection/restricted/ServiceChannelGate.h"
#include "TAVIONE/connection/traffic/TrafficWatch.h"
#include "TAVIONE/network/NetworkInfo.h"
#include "TAVIONE/shell/MacWindowManager.h"

namespace {

constexpr auto otherVPNGrace = 1.5s;
constexpr auto pauseAfterStop = 0.5s;

/// Names an error in reports: by its domain, a full stop and a number.
QString failureCode(const std::exception_ptr &error)
{
    if (const auto own = errorAs<VPNManagerError>(error))
        return formatted(u"VPNError.%d", int(own->code));
    if (const auto api = errorAs<APIError>(error))
        return formatted(u"APIError.%d", int(api->kind));
    if (const auto system = errorAs<VPNError>(error))
        return formatted(u"%s.%d", system->domain, system->code);
    if (const auto list = errorAs<ConfigListError>(error))
        return formatted(u"VPNManager.%d", int(list->code));
    if (const auto engine = errorAs<TrustZuriruError>(error))
        return formatted(u"TrustZuriruError.%d", int(engine->kind));
    return reasonOf(error) + ".0";
}

/// Compares the location that the service said it served with that of the node, for reports.
QString servedCheck(const ChosenConfig &chosen, const QString &nodeGroup)
{
    if (!chosen.wasFetched)
        return "not_fetched";
    if (!chosen.servedGroup)
        return "no_header";
    if (nodeGroup == "unknown" || nodeGroup == "list_empty")
        return "no_group";
    return chosen.servedGroup == nodeGroup ? "match" : "differs";
}

} // namespace

ConnectAttempt::ConnectAttempt(VPNManager &manager, EngineWatch &engine, ConnectRequest request, int generation)
    : manager_(manager),
      engine_(engine),
      request_(std::move(request)),
      generation_(generation),
      location_(VPNLocationService::shared().explicitSelection())
{
}

bool ConnectAttempt::isWanted() const
{
    return manager_.flow().isUndisturbedSince(generation_) && !isGivenUp_;
}

void ConnectAttempt::throwIfUnwanted() const
{
    if (!isWanted())
        throw TaskCancelled();
}

bool ConnectAttempt::join(const ConnectRequest &press)
{
    if (!isWanted() || press.profileSubscriptionUrl != request_.profileSubscriptionUrl
        || press.serviceChannelAuthorized != request_.serviceChannelAuthorized
        || location_ != VPNLocationService::shared().explicitSelection())
        return false;
    request_ = press;
    if (auto &burst = manager_.recovery().burst; isCommitted_) {
        burst.isPressed = true;
        // The channel's later attempts ask for no source, like a press.
        burst.isForChannel = press.serviceChannelAuthorized;
    }
    return true;
}

Task<bool> ConnectAttempt::run()
{
    try {
        throwIfUnwanted();
        co_return co_await raise();
    } catch (...) {
        const auto error = std::current_exception();
        if (isWanted() && !errorAs<TaskCancelled>(error)) {
            // Before the commit only the profile can fail, and its error shows already.
            if (!isCommitted_) {
                auto &recovery = manager_.recovery();
                const bool isSeen = request_.isSeen()
                    && (request_.serviceChannelAuthorized || MacWindowManager::shared().isConnectionWatched());
                if (!isSeen && !recovery.drops.wasConnected && manager_.status.get() == VPNStatus::error)
                    recovery.giveUp(
                        {.shown = Defeat::error, .reason = "no_profile", .errorText = manager_.status->message});
                throw;
            }
            fail(error);
        }
    }
    if (generation_ == manager_.flow().connectGeneration()) {
        AppLogger::vpn.info("connect: given up or switched off while it was preparing — not starting");
        if (isGivenUp_)
            manager_.recovery().stopBurst("cancelled");
        if (manager_.status.get() == VPNStatus::connecting)
            showDown();
    } else {
        AppLogger::vpn.info("connect: superseded while preparing — leaving status to the newer wish");
    }
    co_return false;
}

Task<bool> ConnectAttempt::raise()
{
    if (const auto personal = storedPersonalConfig();
        personal && manager_.status.get() != VPNStatus::connected && isServiceAccountConfig(appGroupZuriruConfig())) {
        manager_.channel().clearServiceChannelMarks(*personal);
        AppLogger::vpn.error("connect(): persisted config was the SERVICE account — repointed to personal before "
                             "bringup");
    }
    co_await manager_.profile().waitForVPNManagerReady();
    throwIfUnwanted();
    co_await manager_.profile().requireProfile();
    throwIfUnwanted();
    // The person may take minutes, which a committed attempt doesn't have.
    co_await openKeychain();
    throwIfUnwanted();
    ConnectionAnalytics::shared().trackConnectAttempt();
    UserGeoRefresher::shared().refresh("pre-connect");

    const auto &source = request_.profileSubscriptionUrl;
    AppLogger::vpn.info("=== CONNECT START ===");
    AppLogger::vpn.info("profileSubscriptionUrl: %s", source ? loggable(*source) : "nil (will fetch fresh)");
    if (!co_await hasNetwork() || co_await yieldsToOtherVPN())
        co_return false;

    commit();
    co_await clearOldTunnel();
    ConfigChoice choice(manager_, request_, [this] { throwIfUnwanted(); });
    if (!source && !VPNLocationService::shared().configsStaleSinceLocationChange)
        co_await manager_.config().pendingAssignedConfigForConnect();
    throwIfUnwanted();
    if (!co_await probeEntries())
        co_return false;

    auto &entries = manager_.entries();
    if (!source && entries.entryWalk() && entries.entryWalk()->exhausted()) {
        AppLogger::vpn.error("connect: entries walk exhausted after the reserve step — no connection");
        manager_.recovery().endBurst();
        co_return false;
    }
    const auto pick = source ? std::nullopt : entries.nextEntryPick();
    entries.notePick(pick);
    manager_.reporter().lastRelayPhaseFields = {};

    auto chosen = co_await choice.choose(pick);
    if (!isServiceAccountConfig(chosen.config))
        co_await waitFor(manager_.config().accountArrival);
    throwIfUnwanted();
    if (!pick)
        chosen.config = entries.node.applyEndpointOverride(chosen.config);
    co_await startTunnel(chosen);
    co_return true;
}

/// A keychain may have closed itself. We still know the entries' credentials then, but a new extension has to read
/// them. What it can't do, its refusal tells.
Task<> ConnectAttempt::openKeychain()
{
    const auto &entries = VPNEntries::shared();
    const bool isOnEntry = !request_.profileSubscriptionUrl && !request_.serviceChannelAuthorized && entries.enabled
        && entries.storedBlock();
    // The extension of a tunnel that is only moved has read them.
    if (isOnEntry && request_.isSeen() && !LocationSwitchCoordinator::shared().movesTunnel())
        co_await SharedAuthKeychain::open(Keychain::Asker::person);
}

Task<bool> ConnectAttempt::hasNetwork()
{
    auto &network = manager_.recovery().network;
    const auto path = co_await network.connectWaitForPath("start", generation_);
    throwIfUnwanted();
    if (path != NetworkWait::Path::noInternet)
        co_return path == NetworkWait::Path::present;

    AppLogger::vpn.error("connect: no network — the attempt is not started");
    showDown();
    network.retryAfterNoNetwork("start", request_);
    co_return false;
}

Task<bool> ConnectAttempt::yieldsToOtherVPN()
{
    const auto &profile = manager_.profile();
    // The other VPN may be on its way down.
    if (request_.automatic && profile.isForeignVPNActive()) {
        co_await sleep(otherVPNGrace);
        throwIfUnwanted();
    }
    if (!request_.automatic)
        manager_.flow().otherVPNs = NetworkInfo::otherVPNInterfaceNames();
    if (!profile.isForeignVPNActive())
        co_return false;
    AppLogger::vpn.error("Another VPN is active — refusing to connect");
    manager_.recovery().giveUp(
        {.shown = Defeat::otherVPN, .result = "stopped", .reason = "other_vpn", .noticeReason = "start"});
    co_return true;
}

void ConnectAttempt::commit()
{
    isCommitted_ = true;
    engine_.hold();
    manager_.noteSwitchOn("connect()");
    auto &flow = manager_.flow();
    flow.isSwitching = true;
    flow.lastConnectConfigFetch.reset();
    manager_.setStatus(VPNStatus::connecting);
    manager_.recovery().ownAttemptBegan(request_);
    ZuriruEntryRecord::clearAll();
}

Task<> ConnectAttempt::clearOldTunnel()
{
    VPNConnectionClock::shared().stopConnectionTimer();
    manager_.traffic().ping.stop();
    auto &profile = manager_.profile();
    const bool isRunning = isActive(profile.tunnelStatus()) || profile.tunnelStatus() == TunnelStatus::disconnecting;
    // On-demand would raise the old configuration again while this attempt prepares.
    if (isRunning)
        co_await profile.onDemand.disableOnDemand(true).ended();
    manager_.flow().abandonEngine();
    if (isRunning) {
        profile.stopTunnel();
        AppLogger::vpn.info("Stopped previous NE tunnel before new connection");
        co_await sleep(pauseAfterStop);
    }
    throwIfUnwanted();
}

/// Has the entries probed, unless the connect was given a source. False when the network has gone meanwhile.
Task<bool> ConnectAttempt::probeEntries()
{
    const auto probe = [this]() -> Task<> {
        if (!request_.profileSubscriptionUrl)
            co_await manager_.entries().probeEntriesBeforeConnect();
        throwIfUnwanted();
    };
    auto &recovery = manager_.recovery();
    co_await probe();
    if (!recovery.network.deviceOffline())
        co_return true;
    const auto path = co_await recovery.network.connectWaitForPath("after_probe", generation_);
    throwIfUnwanted();
    if (path == NetworkWait::Path::present)
        co_await probe();
    if (!recovery.network.deviceOffline())
        co_return true;

    AppLogger::vpn.error("connect: the network vanished during the probe — the attempt is not started");
    recovery.stopBurst("no_network");
    showDown();
    recovery.network.retryAfterNoNetwork("after_probe", request_);
    co_return false;
}

void ConnectAttempt::reportConfig(const ChosenConfig &chosen) const
{
    const auto &locations = VPNLocationService::shared();
    const auto &host = manager_.entries().node.lastAppliedZuriruHost();
    const auto nodeGroup = locations.groupLabel(host);
    const auto home = locations.assignedLocation();
    QJsonObject context{{"group", locations.explicitSelection().value_or("auto")},
                        {"assigned", manager_.config().lastAssignedGroup().value_or(home ? home->group : "none")},
                        {"applied", chosen.servedGroup.value_or(nodeGroup)},
                        {"served_check", servedCheck(chosen, nodeGroup)},
                        {"cfgFrom", chosen.source},
                        {"proto", "trusttunnel"}};
    fillGaps(context, manager_.entries().lastConnectEntryFields());
    ClientEventQueue::shared().track(
        {.event = "config_received", .detail = host.value_or("unknown"), .context = context});
}

Task<> ConnectAttempt::startTunnel(ChosenConfig chosen)
{
    auto &locations = VPNLocationService::shared();
    if (locations.locations().isEmpty() || locations.isListStale())
        start(locations.joinOrLoadLocations());
    manager_.entries().node.noteApplied(chosen.config);
    reportConfig(chosen);
    manager_.channel().evaluateServiceChannel(chosen.config, chosen.isConfigLost);

    auto &profile = manager_.profile();
    // On-demand or the widget may have raised the old configuration meanwhile, and a start would leave it be.
    if (isActive(profile.tunnelStatus())) {
        manager_.flow().abandonEngine();
        profile.stopTunnel();
    }
    const auto routes = manager_.channel().routes();
    manager_.entries().noteBeginning();
    if (!manager_.config().writeZuriruMarker(chosen.config, routes))
        LocationSwitchCoordinator::shared().handleZuriruMarkerWriteFailure();
    manager_.setDesiredConnected(true, "connect()");
    TunnelConfigFile::noteWrittenByApp();

    engine_.observeEngineStatus();
    co_await TrustZuriruService::shared().start(chosen.config, routes);
    // The person may have switched off in the widget meanwhile, and the start have overtaken the widget's stop.
    if (manager_.isSwitchedOff() && generation_ == manager_.flow().connectGeneration())
        manager_.flow().disconnect(true);
    throwIfUnwanted();

    if (isServiceAccountConfig(chosen.config)) {
        profile.onDemand.disableOnDemand(false);
        ClientEventQueue::shared().track({.event = "ondemand_disarmed", .reason = "bundle_start", .cred = "k3"});
        if (chosen.isConfigLost)
            manager_.channel().recoverLostConfig();
    }
    manager_.recovery().burst.serviceTrouble.reset();
    manager_.recovery().handleConnectStuck();
    engine_.watchStart(generation_, chosen.config);
}

/// Shows that the attempt has ended without a tunnel. A tunnel that runs all the same keeps its status.
void ConnectAttempt::showDown()
{
    manager_.flow().isSwitching = false;
    if (isCommitted_ || !isActive(manager_.profile().tunnelStatus()))
        manager_.setStatus(VPNStatus::disconnected);
}

void ConnectAttempt::fail(const std::exception_ptr &error)
{
    manager_.flow().isSwitching = false;
    AppLogger::vpn.error("connect() failed: %s", error);
    readZuriruLogs();

    const auto system = errorAs<VPNError>(error);
    // The VPN service's trouble says nothing of the entry.
    if (system)
        manager_.entries().repeatStepOnce();
    if (!system || !system->isPermissionFailure()) {
        if (isDeviceLimit(error))
            manager_.recovery().burst.cut = {ConnectBurst::Cut::app, "device_limit"};
        else if (system ? !system->is(VPNError::connectionFailed) : !ServiceChannelGate::mayChange(error))
            manager_.recovery().burst.serviceTrouble = connectFailureText(error);
        manager_.setStatus({VPNStatus::error, connectFailureText(error)});
        manager_.reporter().trackConnectFailure("zuriru_start_failed", failureCode(error));
        std::rethrow_exception(error);
    }
    const VPNManagerError denied(VPNManagerError::permissionDenied);
    manager_.requiresVPNPermission = true;
    manager_.recovery().burst.cut = {ConnectBurst::Cut::app, "permission_missing"};
    ZuriruEntryRecord::clearAll();
    manager_.setStatus({VPNStatus::error, denied.errorDescription()});
    manager_.reporter().trackPermissionDenied(formatted(u"NEVPNError.%d", system->code));
    if (system->is(VPNError::configurationReadWriteFailed))
        manager_.showPermissionMissingNotice = true;
    throw denied;
}
