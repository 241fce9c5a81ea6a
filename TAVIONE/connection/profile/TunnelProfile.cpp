#include "TAVIONE/connection/profile/TunnelProfile.h"

#include "Platform/defaults/Defaults.h"
#include "Platform/process/Program.h"
#include "Platform/tasks/Timing.h"
#include "Platform/texts/Texts.h"
#include "TAVICore/brand/BrandConfig.h"
#include "TAVICore/brand/ServiceAccount.h"
#include "TAVICore/events/ClientEventQueue.h"
#include "TAVICore/log/AppLogger.h"
#include "TAVICore/tunnel/DesiredState.h"
#include "TAVICore/tunnel/ProfileDocument.h"
#include "TAVICore/tunnel/ProviderMessages.h"
#include "TAVICore/tunnel/TunnelRecords.h"
#include "TAVIONE/connection/ConnectFailureText.h"
#include "TAVIONE/connection/VPNManager.h"
#include "TAVIONE/connection/VPNManagerError.h"
#include "TAVIONE/connection/channel/ServiceChannel.h"
#include "TAVIONE/connection/flow/ConnectFlow.h"
#include "TAVIONE/connection/profile/SystemProfiles.h"
#include "TAVIONE/connection/reports/ConnectReporter.h"
#include "TAVIONE/network/NetworkInfo.h"

static QString codeOf(const VPNError &error)
{
    return (error.isPermissionFailure() ? "NEVPNError" : error.domain) + '.' + QString::number(error.code);
}

// The launch.

static void noteAppVersion()
{
    constexpr auto key = "vpnProfileAppVersion";
    const QString stored = Defaults::standard().get(key, QString("nil"));
    const QString &version = Program::shared().version;
    if (stored == version)
        return;
    AppLogger::vpn.info("App version changed (%s → %s) — keeping existing VPN profiles", stored, version);
    Defaults::standard().set(key, version);
}

/// Removes all profiles but one: the one that is up, or else the first that has a configuration.
static Task<std::optional<VPNProfile>> keepOne(QList<VPNProfile> profiles)
{
    if (profiles.size() < 2)
        co_return profiles.isEmpty() ? std::nullopt : std::optional(profiles.first());
    AppLogger::vpn.error("Multiple VPN profiles found (%ld) — cleaning up duplicates", profiles.size());
    std::optional<VPNProfile> keeper;
    for (const auto &profile : profiles) {
        if (!profile.configuration.isEmpty() && (!keeper || (isConnected(profile) && !isConnected(*keeper))))
            keeper = profile;
    }
    for (const auto &profile : profiles) {
        if (keeper && profile.id() == keeper->id())
            continue;
        AppLogger::vpn.info("Removing %s VPN profile: %s",
                            profile.configuration.isEmpty() ? "broken stub" : "duplicate", profile.name);
        co_await removeProfile(profile);
    }
    co_return keeper;
}

static Task<> clearStoredLocalNetworkExclusion(VPNProfile profile)
{
    if (!std::exchange(profile.excludeLocalNetworks, false)
        || !co_await saveProfile(profile, "Could not clear excludeLocalNetworks"))
        co_return;
    AppLogger::vpn.info("Cleared a stored excludeLocalNetworks — the local-network prompt should stop");
    ClientEventQueue::shared().track({.event = "local_network_exclusion_cleared"});
}

void TunnelProfile::loadVPNProfilesAtLaunch()
{
    tasks_.start(loadAtLaunch());
    const bool pointsAtChannel = manager_.channel().isMarked();
    if (pointsAtChannel) {
        AppLogger::vpn.info("Launch: on-demand is pointed at the service channel — disarming (upgrade reconciliation)");
        ClientEventQueue::shared().track({.event = "ondemand_disarmed", .reason = "pointed_at_service_channel"});
    }
    onDemand.syncOnDemandWithExtension();
    // What is armed and down may be pausing between two tries.
    if (pointsAtChannel || DesiredState::get() != true)
        onDemand.disableOnDemand(true);
    // The extension may have closed the channel while the application wasn't running.
    removeChannelDocument();
}

Task<> TunnelProfile::loadAtLaunch()
{
    noteAppVersion();
    const auto profiles = co_await loadProfiles("Error reading VPN status");
    AppLogger::vpn.info("Found %ld existing VPN configuration(s)", profiles.size());
    if (const auto profile = co_await keepOne(profiles)) {
        co_await clearStoredLocalNetworkExclusion(*profile);
        if (const auto error = co_await rename(*profile, "launch"); error && error->isPermissionFailure())
            reportPermissionEvent(false, "rename_mac", codeOf(*error));
        adopt(*profile);
        takeOverTunnel();
    }
    manager_.flow().observeEngineStatus();
    ready_.finish();
}

void TunnelProfile::takeOverTunnel()
{
    AppLogger::vpn.info("Initial VPN status = %ld", int(tunnelStatus()));
    if (manager_.status.get() != VPNStatus::disconnected)
        return;
    if (manager_.isManualDisconnect) {
        // The disconnect knew of no tunnel yet.
        if (isActive(tunnelStatus()))
            manager_.disconnect(false);
    } else if (tunnelStatus() == TunnelStatus::connected) {
        AppLogger::vpn.info("The tunnel was already raised by the extension — accepting it as connected");
        manager_.adoptConnected();
    } else if (isActive(tunnelStatus())) {
        manager_.setStatus(VPNStatus::connecting);
    }
}

Task<> TunnelProfile::waitForVPNManagerReady()
{
    if (!ready_.isDone())
        co_await tasks_.start([this]() -> Task<> { co_await ready_; }).ended();
}

Task<std::optional<VPNError>> TunnelProfile::rename(VPNProfile profile, QString trigger)
{
    const QString &name = BrandConfig::current().vpnProfileName;
    if (!isOurs(profile) || std::exchange(profile.name, name) == name)
        co_return std::nullopt;
    try {
        co_await VPNClient::shared().save(profile);
        AppLogger::vpn.info("The VPN profile is now named %s (%s)", name, trigger);
        co_return std::nullopt;
    } catch (const VPNError &error) {
        AppLogger::vpn.error("Renaming the VPN profile to %s failed (%s): %s", name, trigger, error.what());
        co_return error;
    }
}

void TunnelProfile::renameVPNProfileIfNeeded(const QString &trigger)
{
    tasks_.start([this, trigger]() -> Task<> {
        for (const auto &profile : co_await loadProfiles("Cannot load the VPN profiles to rename them"))
            co_await rename(profile, trigger);
    });
}

// The profile and its tunnel.

void TunnelProfile::adopt(const VPNProfile &profile)
{
    profile_ = profile;
    status_ = connection()->status.observe([this](TunnelStatus status) {
        AppLogger::vpn.info("NEVPNStatus changed: %ld", int(status));
        // Somebody has removed it: the next connect makes a new one.
        if (tunnelStatus() == TunnelStatus::invalid)
            profile_.reset();
    });
}

VPNConnection *TunnelProfile::connection() const
{
    return profile_ ? &VPNClient::shared().connection(*profile_) : nullptr;
}

TunnelStatus TunnelProfile::tunnelStatus() const
{
    return profile_ ? connection()->status.get() : TunnelStatus::invalid;
}

bool TunnelProfile::stopTunnel()
{
    if (tunnelStatus() == TunnelStatus::invalid || tunnelStatus() == TunnelStatus::disconnected)
        return false;
    connection()->stop();
    return true;
}

Task<> TunnelProfile::update(std::function<void(VPNSettings &)> change)
{
    if (!profile_)
        throw VPNError(VPNError::configurationInvalid, "There is no VPN profile");
    auto profile = co_await VPNClient::shared().reload(*profile_);
    change(profile);
    profile = co_await VPNClient::shared().save(profile);
    if (profile_ && profile_->id() == profile.id())
        profile_ = profile;
}

void TunnelProfile::removeChannelDocument()
{
    inTurn(runTask([this]() -> Task<> {
        for (auto profile : co_await loadProfiles("Cannot load the VPN profiles to close the service channel")) {
            if (!isServiceAccountConfig(profile.configuration.value("config")) || manager_.isOnServiceChannel())
                continue;
            ProfileDocument::removeFrom(profile.configuration);
            co_await saveProfile(profile, "The service channel's document stays in the profile");
        }
    }));
}

Task<> TunnelProfile::removeProfiles()
{
    for (const auto &profile : co_await loadProfiles("Cannot load the VPN profiles to remove them"))
        co_await removeProfile(profile);
    profile_.reset();
    explainer.explainerAccepted = false;
}

bool TunnelProfile::isForeignVPNActive() const
{
    return !isActive(tunnelStatus()) && tunnelStatus() != TunnelStatus::disconnecting
        && NetworkInfo::isOtherVPNInTheWay(manager_.flow().otherVPNs);
}

Task<bool> TunnelProfile::refreshBypassAppliedFromZuriru()
{
    if (tunnelStatus() != TunnelStatus::connected)
        co_return false;
    try {
        const auto reply = co_await withTimeout(3s, connection()->sendMessage(ProviderMessage::getBypassStatus));
        const auto answer = QJsonDocument::fromJson(reply.value_or("")).object();
        if (answer["applied"].isBool()) {
            AppLogger::vpn.info("Bypass status from tunnel: applied=%s count=%ld", answer["applied"].toBool(),
                                answer["count"].toInt());
        }
        co_return answer["applied"].toBool();
    } catch (const std::exception &error) {
        AppLogger::vpn.info("Bypass status unavailable from tunnel: %s", error.what());
        co_return false;
    }
}

TaskOwner::Started<void> TunnelProfile::inTurn(Task<> change)
{
    auto started = tasks_.start([change, before = lastChange_]() mutable -> Task<> {
        if (before.state())
            co_await std::exchange(before, {}).ended();
        co_await change;
    });
    lastChange_ = started;
    return started;
}

// The permission.

Task<bool> TunnelProfile::ensureVPNConfiguration()
{
    for (const auto &profile : co_await loadProfiles("Cannot load the VPN profiles")) {
        if (isOurs(profile)) {
            adopt(profile);
            reportPermissionEvent(true, "perm_button");
            co_return true;
        }
    }
    profile_.reset();
    co_return co_await createVPNConfiguration();
}

Task<bool> TunnelProfile::createVPNConfiguration()
{
    try {
        co_await requireProfile();
        co_return true;
    } catch (const std::exception &) {
        co_return false;
    }
}

Task<> TunnelProfile::requireProfile()
{
    if (profile_ || co_await adoptExisting())
        co_return;
    {
        ++explanations_;
        const auto explained = qScopeGuard([this] { --explanations_; });
        if (!co_await explainer.awaitExplainer())
            throw VPNManagerError(VPNManagerError::permissionDenied);
    }
    if (profile_)
        co_return;
    // All callers share one question, and its answer counts even when nobody waits for it any more.
    if (!manager_.isRequestingVPNPermission) {
        manager_.isRequestingVPNPermission = true;
        creation_ = tasks_.start(create());
    }
    const auto creation = creation_;
    const auto error = co_await creation;
    if (error && error->is(VPNError::configurationReadWriteFailed))
        throw VPNManagerError(VPNManagerError::permissionDenied);
    if (error)
        throw *error;
}

/// Throws when the profiles can't be listed: one made blindly could be a second.
Task<bool> TunnelProfile::adoptExisting()
{
    try {
        for (const auto &profile : co_await VPNClient::shared().loadAll()) {
            if (!BrandConfig::isOwnServerLabel(profile.serverAddress) && profile.configuration["protocol"] != "xray")
                continue;
            AppLogger::vpn.info("createVPNConfiguration: adopted an existing system profile — not creating a second");
            adopt(profile);
            reportPermissionEvent(true, "adopt_existing");
            co_return true;
        }
        co_return false;
    } catch (const VPNError &error) {
        creationFailed(error);
        throw;
    }
}

Task<std::optional<VPNError>> TunnelProfile::create()
{
    AppLogger::vpn.info("Creating new VPN configuration...");
    const auto &brand = BrandConfig::current();
    VPNProfile profile;
    profile.name = brand.vpnProfileName;
    profile.serverAddress = brand.vpnServerLabel();
    profile.provider = brand.zuriruBundleID;
    std::optional<VPNError> failure;
    try {
        adopt(co_await VPNClient::shared().save(profile));
        AppLogger::vpn.info("VPN configuration saved");
        OnDemandArmed::note(false);
        reportPermissionEvent(true, "create");
        // An earlier error told why there was no profile.
        if (manager_.status.get() == VPNStatus::error)
            manager_.setStatus(VPNStatus::disconnected);
    } catch (const VPNError &error) {
        failure = error;
        if (error.isPermissionFailure())
            permissionRefused(error);
        else
            creationFailed(error);
    }
    manager_.isRequestingVPNPermission = false;
    co_return failure;
}

void TunnelProfile::creationFailed(const VPNError &error)
{
    AppLogger::vpn.error("Error creating VPN configuration: %s", error.what());
    manager_.setStatus({VPNStatus::error, connectFailureText(std::make_exception_ptr(error))});
    manager_.reporter().trackConnectFailure("config_create_failed", codeOf(error));
}

void TunnelProfile::permissionRefused(const VPNError &error)
{
    AppLogger::vpn.error("Error creating VPN configuration: %s", error.what());
    manager_.requiresVPNPermission = true;
    manager_.setStatus({VPNStatus::error, localized("vpn_permission_denied_message")});
    manager_.reporter().trackPermissionDenied(codeOf(error));
    if (error.is(VPNError::configurationReadWriteFailed))
        manager_.showPermissionMissingNotice = true;
    reportPermissionEvent(false, "create", codeOf(error));
}

bool TunnelProfile::isAskingPerson() const
{
    return explanations_ > 0 || manager_.isRequestingVPNPermission;
}

void TunnelProfile::reportPermissionEvent(bool granted, const QString &step, const std::optional<QString> &detail)
{
    ClientEventQueue::shared().track(
        {.event = "vpn_permission", .state = step, .result = granted ? "granted" : "denied", .detail = detail});
    manager_.permissionDenied = !granted;
    if (!granted)
        return;
    manager_.requiresVPNPermission = false;
    if (manager_.status.get() == VPNStatus(VPNStatus::error, localized("vpn_permission_denied_message")))
        manager_.setStatus(VPNStatus::disconnected);
}

Task<> TunnelProfile::reportPermissionPoll()
{
    ClientEventQueue::Event event{.event = "vpn_permission", .state = "poll", .result = "unknown"};
    if (const auto hasProfiles = co_await systemHasVPNProfiles())
        event.result = *hasProfiles ? "granted" : "absent";
    else
        event.detail = "load_failed";
    ClientEventQueue::shared().track(event);
}
