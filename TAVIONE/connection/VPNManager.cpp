#include "TAVIONE/connection/VPNManager.h"

#include "Platform/defaults/Defaults.h"
#include "Platform/values/EnumTexts.h"
#include "Platform/values/Messages.h"
#include "Platform/values/Until.h"
#include "Platform/world/World.h"
#include "TAVICore/account/AccountMessages.h"
#include "TAVICore/events/ClientEventQueue.h"
#include "TAVICore/log/AppLogger.h"
#include "TAVICore/network/NetworkMonitor.h"
#include "TAVICore/tunnel/DesiredState.h"
#include "TAVICore/tunnel/ZuriruEntryRecord.h"
#include "TAVIONE/bypass/TunnelInUse.h"
#include "TAVIONE/connection/VPNConnectionClock.h"
#include "TAVIONE/connection/channel/ServiceChannel.h"
#include "TAVIONE/connection/config/PersonalConfig.h"
#include "TAVIONE/connection/entries/EntryChooser.h"
#include "TAVIONE/connection/flow/ConnectFlow.h"
#include "TAVIONE/connection/flow/TrustZuriruService.h"
#include "TAVIONE/connection/location/LocationSwitchCoordinator.h"
#include "TAVIONE/connection/location/VPNLocationService.h"
#include "TAVIONE/connection/profile/TunnelProfile.h"
#include "TAVIONE/connection/recovery/TunnelRecovery.h"
#include "TAVIONE/connection/reports/ConnectReporter.h"
#include "TAVIONE/connection/restricted/RestrictedNetworkDetector.h"
#include "TAVIONE/connection/traffic/TrafficWatch.h"
#include "TAVIONE/network/NetworkInfo.h"
#include "TAVIONE/shell/AppMessages.h"

static constexpr auto autoReconnectKey = "vpnAutoReconnect";

VPNManager &VPNManager::shared()
{
    return World::shared<VPNManager>();
}

VPNManager::VPNManager()
    : servers(loadCachedServers()),
      autoReconnectEnabled_(Defaults::standard().get(autoReconnectKey, true)),
      profile_(std::make_unique<TunnelProfile>(*this)),
      flow_(std::make_unique<ConnectFlow>(*this)),
      entries_(std::make_unique<EntryChooser>(*this)),
      config_(std::make_unique<PersonalConfig>(*this)),
      channel_(std::make_unique<ServiceChannel>(*this)),
      traffic_(std::make_unique<TrafficWatch>(*this)),
      recovery_(std::make_unique<TunnelRecovery>(*this)),
      reporter_(std::make_unique<ConnectReporter>(*this))
{
    entries_->node.restoreEntryMemory();
    profile_->loadVPNProfilesAtLaunch();
    installObservers();
}

VPNManager::~VPNManager() = default;

void VPNManager::installObservers()
{
    const auto keep = [this](Observation observation) { observations_.push_back(std::move(observation)); };
    const auto refreshShown = [this](const auto &) {
        if (effectiveStatus_.get() != displayStatus())
            effectiveStatus_ = displayStatus();
    };
    keep(status.observe(refreshShown));
    keep(isWalkingEntries.observe(refreshShown));
    keep(isCheckingTraffic().observe(refreshShown));
    keep(systemBlipHold.observe(refreshShown));

    constexpr int changes = Published<bool>::SkipRepeats | Published<bool>::SkipFirst;
    keep(VPNLocationService::shared().selectedGroup().observe([this](const auto &) { restartPreProbe("location"); },
                                                              changes));
    keep(NetworkMonitor::shared().connectionType.observe(
        [this, last = std::optional<NetworkInterface::Type>()](const auto &type) mutable {
            if (type && std::exchange(last, type).value_or(*type) != *type)
                traffic_->networkTypeChanged(*type);
        }));
    keep(observe<AppDidBecomeActive>([this](const auto &) { appDidBecomeActive(); }));
    // One that is up, or on its way, keeps its own until the next press.
    keep(observe<SourceChosen>([this] {
        if (recovery_->isIdle())
            entries_->pointAtSource(selectedProfileURL());
    }));
    // What went wrong for one account is not told to the next.
    const auto forgetTrouble = [this] {
        takeBackFailures();
        deviceLimitBlock = std::nullopt;
    };
    keep(observe<AccountIdentitySwitched>([this, forgetTrouble](const auto &) {
        forgetTrouble();
        accountSwitched();
    }));
    keep(observe<UserDidLogout>([forgetTrouble](const auto &) { forgetTrouble(); }));
    keep(
        observe<PersonalConfigReceived>([this](const auto &message) { config_->personalConfigReceived(message.uri); }));
}

// The status.

void VPNManager::setStatus(VPNStatus status)
{
    const VPNStatus old = status_;
    status_ = status;
    TunnelInUse::shared().value = status == VPNStatus::connected || status == VPNStatus::connecting;
    if (status.state != old.state)
        statusDidChange(status, old);
}

/// The order matters, and a callee may set the status again before this goes on.
void VPNManager::statusDidChange(const VPNStatus &now, const VPNStatus &old)
{
    ClientEventQueue::shared().track({.event = "vpn_status_changed", .state = now.label()});
    startSystemBlipHold(now, old);
    standing_ = now == VPNStatus::connected ? Clock::shared().after(30s, [this] { tunnelStood(); }) : Timer();
    disconnectingWatch_ =
        now == VPNStatus::disconnecting ? Clock::shared().after(10s, [this] { leaveStuckDisconnecting(); }) : Timer();
    if (now == VPNStatus::connected)
        reporter_->sessionBegan();
    else if (now == VPNStatus::disconnected)
        reporter_->reportZuriruEnded();

    if (status_.get() == VPNStatus::connected) {
        takeBackFailures();
    } else {
        entries_->updates.cancelEntriesUpdate();
        traffic_->cancelTrafficCheck();
    }
    if (now == VPNStatus::disconnected)
        channel_->tunnelWentDown();
    if (now == VPNStatus::disconnected && isSwitchedOff()) {
        entries_->followChosenSource();
        traffic_->forget();
        if (!isManualDisconnect)
            ++userOffCount_;
    }

    const bool isHeld = recovery_->hold.isPlannedTeardownHold();
    if (now != VPNStatus::connecting)
        recovery_->attemptEnded();
    else if (!isHeld && !flow_->isConnectCommitted())
        recovery_->othersAttemptBegan(old == VPNStatus::connected);

    if (now == VPNStatus::connected)
        tunnelCameUp();
    else if (old == VPNStatus::connecting && !isHeld)
        recovery_->attemptFailed(now.label());
}

void VPNManager::takeBackFailures()
{
    connectGaveUp = false;
    showConnectFailedSheet = false;
    showPersonalConfigSheet = false;
    RestrictedNetworkDetector::shared().restrictedDetected = false;
    RestrictedNetworkDetector::shared().noInternetDetected = false;
}

void VPNManager::tunnelCameUp()
{
    if (!isSwitchingOff() && DesiredState::get() == true)
        setSwitchedOff(false);
    if (permissionDenied || requiresVPNPermission) {
        AppLogger::vpn.info("Zuriru is up — clearing the stale 'permission required' state");
        reportPermissionEvent(true, "connected_seen");
    }
    const auto attemptStart = std::exchange(recovery_->burst.attemptStartedAt, {});
    traffic_->lastTrafficCheckFields = {};
    const auto check = traffic_->runTrafficCheck(attemptStart);
    reporter_->reportConnectOutcome(check);
    entries_->node.recordAppliedGroup();
    if (!check) {
        reporter_->noteConnectedRoute();
        recovery_->finishBurst("connected");
    }
    traffic_->health.startMonitoring();
    tasks_.start(entries_->updates.entriesUpdated());
    traffic_->firstByte.start(attemptStart);
    reporter_->reportExtensionConnectResult();
}

void VPNManager::tunnelStood()
{
    recovery_->drops.tunnelStood();
    entries_->tunnelStood();
}

VPNStatus VPNManager::displayStatus() const
{
    const VPNStatus &now = status_;
    if (isWalkingEntries || (now == VPNStatus::connected && (isCheckingTraffic() || channel_->carriesOnlyTheService())))
        return VPNStatus::connecting;
    return systemBlipHold && now != VPNStatus::error ? VPNStatus::connected : now;
}

/// A tunnel that nobody asked to fall is mostly back before the person needs to know.
void VPNManager::startSystemBlipHold(const VPNStatus &to, const VPNStatus &from)
{
    if (to == VPNStatus::connected) {
        systemBlipHold = false;
    } else if (from == VPNStatus::connected && !isManualDisconnect && !isSwitchedOff() && !flow_->isConnectInFlight()
               && !isOnServiceChannel()) {
        systemBlipHold = true;
        blipHold_ = Clock::shared().after(3s, [this] { systemBlipHold = false; });
    }
}

void VPNManager::leaveStuckDisconnecting()
{
    const auto tunnel = profile_->tunnelStatus();
    AppLogger::vpn.error("Still disconnecting — taking the profile's own state (%ld)", int(tunnel));
    if (tunnel == TunnelStatus::connected) {
        adoptConnected();
    } else if (isActive(tunnel)) {
        setStatus(VPNStatus::connecting);
    } else {
        TrustZuriruService::shared().stop();
        VPNConnectionClock::shared().stopConnectionTimer();
        setStatus(VPNStatus::disconnected);
    }
}

void VPNManager::acceptConnected()
{
    recovery_->drops.tunnelCameUp();
    setStatus(VPNStatus::connected);
    isManualDisconnect = false;
    profile_->onDemand.armOnDemand();
    VPNConnectionClock::shared().startConnectionTimer();
    traffic_->ping.run();
}

void VPNManager::adoptConnected()
{
    if (!recovery_->drops.wasConnected)
        flow_->otherVPNs = NetworkInfo::otherVPNInterfaceNames();
    acceptConnected();
    channel_->rehydrateServiceChannelState();
    LocationSwitchCoordinator::shared().followUnappliedPick();
}

Task<bool> VPNManager::waitForStatus(VPNStatus::State state, Seconds limit)
{
    if (status.get() == state)
        co_return true;
    const auto wait = tasks_.start(until(status, [state](const VPNStatus &now) { return now == state; }));
    const Timer end = Clock::shared().after(limit, [wait] { wait.cancel(); });
    co_await wait.ended();
    co_return wait.result();
}

// What happens around the connection.

void VPNManager::restartPreProbe(const QString &reason)
{
    if (profile_->isVPNManagerReady() && status->isDown())
        entries_->scout.restartPreProbe(reason);
}

void VPNManager::appDidBecomeActive()
{
    restartPreProbe("foreground");
    profile_->onDemand.syncOnDemandWithExtension();
    reporter_->reportExtensionConnectResult();

    const auto tunnel = profile_->tunnelStatus();
    AppLogger::vpn.info("App became active — tunnel status: %s, our status: %s", textOf(tunnel), status->displayText());
    // What we are doing ourselves wins over a tunnel that has not followed yet.
    if (status.get() == VPNStatus::disconnecting || isSwitchingOff() || flow_->isConnectInFlight()
        || recovery_->drops.isAutoReconnectInProgress)
        return;
    if (!isActive(tunnel))
        recovery_->drops.personCameBack();
    else if (tunnel != TunnelStatus::connected)
        setStatus(VPNStatus::connecting);
    else if (status.get() != VPNStatus::connected)
        adoptConnected();
}

void VPNManager::accountSwitched()
{
    // The status doesn't tell of a tunnel that has fallen silent, nor of an attempt that is still to come.
    AppLogger::vpn.info("Account identity switched — ending whatever was raised for the previous account");
    if (DesiredState::get() == true || displayStatus().isActive())
        accountChangeNoticeToken = accountChangeNoticeToken + 1;
    LocationSwitchCoordinator::shared().callOff();
    recovery_->stopBurst("account_switched");
    recovery_->drops.reset();
    traffic_->forget();
    recovery_->network.cancelNetworkRetry();
    disconnect(false, "account_switched");
    systemBlipHold = false;
}

void VPNManager::raisePersonalConfigSheet()
{
    showConnectFailedSheet = false;
    if (status.get() == VPNStatus::connected && profile_->tunnelStatus() == TunnelStatus::connected)
        AppLogger::vpn.info("raisePersonalConfigSheet — tunnel is up, no sheet");
    else
        showPersonalConfigSheet = true;
}

// The person's wish.

void VPNManager::setDesiredConnected(bool desired, const QString &by)
{
    DesiredState::set(desired, "app:" + by.left(60));
}

bool VPNManager::isSwitchedOff() const
{
    return DesiredState::isSwitchedOff();
}

void VPNManager::setSwitchedOff(bool off)
{
    DesiredState::setSwitchedOff(off);
}

void VPNManager::noteSwitchOff()
{
    ++userOffCount_;
    systemBlipHold = false;
    setSwitchedOff(true);
    userTeardownUntil_ = Clock::shared().uptime() + 5s;
}

bool VPNManager::isSwitchingOff() const
{
    return isManualDisconnect && Clock::shared().uptime() < userTeardownUntil_;
}

void VPNManager::noteSwitchOn(const QString &by)
{
    isManualDisconnect = false;
    userTeardownUntil_ = 0s;
    setDesiredConnected(true, by);
    setSwitchedOff(false);
}

TaskOwner::Started<void> VPNManager::standDownVPN(const QString &reason)
{
    setDesiredConnected(false, "standDownVPN(reason:)");
    AppLogger::vpn.info("standDownVPN(%s): the wish is off, and on-demand disarmed", reason);
    return profile_->onDemand.disableOnDemand(false);
}

void VPNManager::setAutoReconnectEnabled(bool enabled)
{
    autoReconnectEnabled_ = enabled;
    Defaults::standard().set(autoReconnectKey, enabled);
    profile_->onDemand.armOnDemand();
}

// What the rooms answer.

const Published<bool> &VPNManager::isCheckingTraffic() const
{
    return traffic_->isCheckingTraffic;
}

const Published<int> &VPNManager::currentPingMs() const
{
    return traffic_->currentPingMs;
}

bool VPNManager::isOnServiceChannel() const
{
    return channel_->isOnServiceChannel();
}

bool VPNManager::isZuriruActive() const
{
    const auto tunnel = profile_->tunnelStatus();
    return profile_->current() ? tunnel == TunnelStatus::connecting || tunnel == TunnelStatus::connected
                               : status->isActive();
}

bool VPNManager::isOnRelay() const
{
    const auto block = entries_->currentEntriesBlock();
    const auto taken = ZuriruEntryRecord::lastEntry();
    return entries_->currentEntry() && block && taken && block->relay(taken->address);
}

std::optional<QString> VPNManager::lastAppliedZuriruHost() const
{
    return entries_->node.lastAppliedZuriruHost();
}

std::optional<int> VPNManager::lastAppliedZuriruPort() const
{
    return entries_->node.lastAppliedZuriruPort();
}

Task<bool> VPNManager::connect(ConnectRequest request)
{
    return flow_->connect(std::move(request));
}

void VPNManager::disconnect(bool userInitiated, const std::optional<QString> &cutWhy, std::source_location caller)
{
    flow_->disconnect(userInitiated, cutWhy, caller);
}

Task<> VPNManager::waitForVPNManagerReady()
{
    return profile_->waitForVPNManagerReady();
}

Task<bool> VPNManager::ensureVPNConfiguration()
{
    return profile_->ensureVPNConfiguration();
}

Task<bool> VPNManager::createVPNConfiguration()
{
    return profile_->createVPNConfiguration();
}

PermissionExplainer &VPNManager::explainer() const
{
    return profile_->explainer;
}

void VPNManager::reportPermissionEvent(bool granted, const QString &step, const std::optional<QString> &detail)
{
    profile_->reportPermissionEvent(granted, step, detail);
}

Task<> VPNManager::reportPermissionPoll()
{
    return profile_->reportPermissionPoll();
}

void VPNManager::checkAssignment(const QString &reason, bool force)
{
    config_->assignment.checkAssignment(reason, force);
}

Task<bool> VPNManager::reconnectForProtectionChange(Task<> requests)
{
    return config_->rules.reconnectForProtectionChange(std::move(requests));
}

void VPNManager::erasePersonalState()
{
    config_->erasePersonalState();
}

Task<> VPNManager::handleAccountDeleted()
{
    return config_->handleAccountDeleted();
}

Task<QString> VPNManager::forceRecoverConfig()
{
    return channel_->insurance.forceRecoverConfig();
}

void VPNManager::dropSwitchProbe()
{
    entries_->scout.dropSwitchProbe();
}
