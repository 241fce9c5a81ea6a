#include "TAVIONE/connection/config/PersonalConfig.h"

#include "Platform/defaults/Defaults.h"
#include "Platform/files/Files.h"
#include "Platform/http/URLError.h"
#include "Platform/json/Json.h"
#include "Platform/log/LogRedaction.h"
#include "Platform/tasks/Timing.h"
#include "TAVICore/account/AccountEpoch.h"
#include "TAVICore/api/APIError.h"
#include "TAVICore/brand/AppGroup.h"
#include "TAVICore/configurations/SubscriptionAPI.h"
#include "TAVICore/connection/VPNConfigAPI.h"
#include "TAVICore/events/ClientEventQueue.h"
#include "TAVICore/events/ReportsAPI.h"
#include "TAVICore/log/AppLogger.h"
#include "TAVICore/tunnel/ConfigLink.h"
#include "TAVICore/tunnel/DeadNode.h"
#include "TAVICore/tunnel/ProfileDocument.h"
#include "TAVICore/tunnel/ReplacementAsk.h"
#include "TAVICore/tunnel/ServiceChannel.h"
#include "TAVICore/tunnel/TrustZuriruConfig.h"
#include "TAVICore/tunnel/TunnelConfigFile.h"
#include "TAVICore/tunnel/TunnelRecords.h"
#include "TAVIONE/connection/VPNManager.h"
#include "TAVIONE/connection/VPNManagerError.h"
#include "TAVIONE/connection/channel/ServiceChannel.h"
#include "TAVIONE/connection/entries/EntryChooser.h"
#include "TAVIONE/connection/flow/ConnectFlow.h"
#include "TAVIONE/connection/location/VPNLocationService.h"
#include "TAVIONE/connection/profile/TunnelProfile.h"
#include "TAVIONE/connection/recovery/TunnelRecovery.h"

namespace {

constexpr auto prefetchLifetime = 120s;
constexpr auto channelFetchLimit = 15s;

/// Gives the request's result or error, but throws TaskCancelled when the account has been left since, or nobody waits
/// any more.
template <class T> Task<T> forThisAccount(Task<T> request)
{
    const AccountEpoch asked;
    co_await request.ended();
    if (!asked.isCurrent() || co_await isCancelled()) {
        request.state()->takeNotice();
        throw TaskCancelled();
    }
    co_return request.result();
}

bool isTransient(const APIError &error)
{
    const bool hasStatus = error.kind == APIError::HttpError || error.kind == APIError::ServerError;
    return error.kind == APIError::NetworkError || (hasStatus && error.httpStatusCode.value_or(0) / 100 == 5);
}

bool isTransient(const std::exception_ptr &error)
{
    if (const auto known = errorAs<APIError>(error))
        return isTransient(*known);
    static const QList passing = {URLError::TimedOut,        URLError::NetworkConnectionLost,
                                  URLError::CannotFindHost,  URLError::NotConnectedToInternet,
                                  URLError::DNSLookupFailed, URLError::CannotConnectToHost};
    const auto transport = errorAs<URLError>(error);
    return transport && passing.contains(transport->code);
}

void logLine(const QString &line)
{
    AppLogger::vpn.info("%s", line);
}

} // namespace

Task<std::optional<QString>> requestReplacementNode()
{
    const auto pick = latestPick();
    Replacement replacement;
    try {
        const Seconds limit(ClientPolicy::value("replacementWaitSec"));
        replacement = co_await withTimeout(limit, forThisAccount(askReplacement({}, logLine)));
    } catch (const TimedOut &) {
    } catch (const TaskCancelled &) {
    }
    if (!replacement.hasVerdict)
        ClientPolicy::refundReplacementAsk();
    if (replacement.config && pick != latestPick())
        PendingAssignment::dropIf(*std::exchange(replacement.config, {}));
    co_return replacement.config;
}

bool isDeviceLimit(const std::exception_ptr &error)
{
    const auto refusal = errorAs<APIError>(error);
    return refusal && refusal->kind == APIError::DeviceLimitReached;
}

LocationPick latestPick()
{
    const auto &locations = VPNLocationService::shared();
    return {locations.explicitSelection(), locations.lastExplicitPickAt()};
}

QString loggable(const QString &source)
{
    return isConfigLink(source) ? LogRedaction::uri(source) : LogRedaction::url(source);
}

PersonalConfig::PersonalConfig(VPNManager &manager)
    : assignment(manager), cache(manager), rules(manager), manager_(manager)
{
}

Task<ServedConfig> PersonalConfig::fetchVPNConfig(QString trigger)
{
    while (true) {
        const auto pick = latestPick();
        const auto served = co_await askForConfig(trigger);
        if (pick == latestPick())
            co_return served;
        AppLogger::vpn.info("The location was changed while its config was fetched — asking again");
    }
}

Task<ServedConfig> PersonalConfig::askForConfig(QString trigger)
{
    auto &untoldPick = VPNLocationService::shared().pendingExplicitAssert;
    const auto location = untoldPick;
    const auto noteTold = [&] {
        if (untoldPick == location)
            untoldPick.reset();
    };
    ClientEventQueue::shared().track(
        {.event = "config_requested", .context = {{"group", location.value_or("auto")}, {"trigger", trigger}}});
    fetchStep_ = "hop1";
    VPNConfigAnswer answer;
    try {
        answer = co_await forThisAccount(api::fetchVPNConfig(location));
        noteTold();
    } catch (const APIError &error) {
        if (!isTransient(error))
            noteTold();
        if (error.kind == APIError::DeviceLimitReached) {
            AppLogger::vpn.error("/vpn/config refused: device limit %ld/%ld", error.current, error.limit);
            manager_.deviceLimitBlock = DeviceLimitBlock{error.limit, error.current};
        } else if (error.kind == APIError::AccountNotAllowed && !ImportedSource::stored()) {
            manager_.recovery().burst.accountTrouble = error.errorDescription();
        }
        throw;
    }
    manager_.deviceLimitBlock = std::nullopt;
    manager_.recovery().burst.accountTrouble.reset();
    assignedGroup_ = answer.group();
    absorbPolicy(toJson(answer.policy).toObject());

    if (!answer.subscriptionUrl)
        throw ConfigListError(ConfigListError::empty);
    fetchStep_ = "hop2";
    co_return co_await loadConfig(*answer.subscriptionUrl);
}

Task<ServedConfig> PersonalConfig::loadConfig(QString profileURL)
{
    // A link is its own configuration.
    if (isConfigLink(profileURL))
        co_return {profileURL};
    AppLogger::vpn.info("Loading config from profile URL: %s", loggable(profileURL));
    const auto list = co_await forThisAccount(api::fetchSubscriptionConfigsWithName(profileURL));
    const auto link = std::ranges::find_if(list.configs, isConfigLink);
    if (link == list.configs.end()) {
        AppLogger::vpn.error("No config for protocol 'trusttunnel' among %ld of the profile URL", list.configs.size());
        throw ConfigListError(list.configs.isEmpty() ? ConfigListError::empty : ConfigListError::noLink);
    }
    AppLogger::vpn.info("Selected config for trusttunnel from profile URL: %s", loggable(*link));
    co_return {*link, list.servedGroup};
}

Task<ServedConfig> PersonalConfig::fetchConfigWithRetries(int attempts, QString trigger)
{
    const AccountEpoch asked;
    for (int made = 1; made <= attempts; ++made) {
        try {
            co_return co_await fetchVPNConfig(trigger);
        } catch (...) {
            if (made == attempts || !isTransient(std::current_exception()))
                throw;
        }
        if (!co_await sleep(made * 2s) || !asked.isCurrent())
            throw TaskCancelled();
    }
    throw APIError(APIError::InvalidResponse);
}

bool PersonalConfig::mayReplaceConfig() const
{
    return !manager_.channel().isOnBundledServiceAccount() && storedPersonalConfig();
}

Task<std::optional<QString>> PersonalConfig::fetchFreshPersonalConfig(QString label)
{
    if (!mayReplaceConfig())
        co_return std::nullopt;
    try {
        const auto served = co_await fetchConfigWithRetries(2, "dead_location");
        if (!isPersonalConfig(served.config))
            AppLogger::vpn.error("Fresh config for %s is not a personal TrustZuriru config — ignoring it", label);
        else if (co_await leadsToDeadNode(served.config, storedPersonalConfig().value_or("")))
            AppLogger::vpn.error("Fresh config for %s leads to a node that doesn't answer — ignoring it", label);
        else
            co_return served.config;
    } catch (...) {
        AppLogger::vpn.error("Fresh config for %s did not arrive: %s", label, std::current_exception());
    }
    co_return std::nullopt;
}

Task<std::exception_ptr> PersonalConfig::fetchPersonalConfigThroughServiceChannel()
{
    auto &channel = manager_.channel();
    if (storedPersonalConfig() || manager_.entries().currentEntryPick()) {
        co_await channel.closeServiceChannel("personal_config_already_present");
        co_return nullptr;
    }
    if (std::exchange(isObtaining_, true))
        co_return std::make_exception_ptr(TaskCancelled());
    auto failure = std::make_exception_ptr(ConfigListError(ConfigListError::noLink));
    try {
        storePersonalConfig((co_await withTimeout(channelFetchLimit, fetchVPNConfig("obtain_personal"))).config);
    } catch (...) {
        failure = std::current_exception();
        AppLogger::vpn.info("No personal config through the service channel: %s", failure);
    }
    if (storedPersonalConfig()) {
        failure = nullptr;
        channel.insurance.clearFetchCooldown();
        co_await channel.closeServiceChannel("personal_config_received").ended();
    }
    isObtaining_ = false;
    co_return failure;
}

void PersonalConfig::personalConfigReceived(const QString &uri)
{
    if (!isPersonalConfig(uri))
        return;
    storePersonalConfig(uri);
    if (zuriruMarkerPointsAtServiceChannel()) {
        manager_.channel().clearServiceChannelMarks(uri);
        AppLogger::vpn.info("Personal config persisted — on-demand now raises it, not the service account's");
        tasks_.start(api::reportTransitionEvent("personal-persisted", "bootstrap"));
    }
    tasks_.start(manager_.channel().insurance.run());
}

Task<> PersonalConfig::prefetchLocationConfig()
{
    prefetched_.reset();
    const auto served = co_await fetchVPNConfig("location_prefetch");
    if (co_await leadsToDeadNode(served.config, storedPersonalConfig().value_or("")))
        throw VPNManagerError(VPNManagerError::connectionFailed);
    prefetched_ = served;
    prefetchedAt_ = Clock::shared().sinceBoot();
    prefetchedFor_ = latestPick();
}

std::optional<ServedConfig> PersonalConfig::takePrefetchedSwitchConfig()
{
    const auto served = std::exchange(prefetched_, {});
    const bool holds = prefetchedFor_ == latestPick() && Clock::shared().sinceBoot() - prefetchedAt_ < prefetchLifetime;
    return holds ? served : std::nullopt;
}

bool PersonalConfig::writeZuriruMarker(const QString &config, const QStringList &routes)
{
    if (TunnelConfigFile::write(config, routes))
        return true;
    AppLogger::vpn.error("vpn_config.json was NOT written — a raise by the system will bring up the previous node");
    AppGroup::defaults().set("vpnMarkerWriteFailedAt", Clock::shared().now());
    return false;
}

void PersonalConfig::removeZuriruMarker()
{
    TunnelConfigFile::remove();
}

void PersonalConfig::repointZuriruMarker(const QString &config)
{
    if (writeZuriruMarker(config))
        TunnelConfigFile::noteWrittenByApp();
}

Task<> PersonalConfig::pendingAssignedConfigForConnect()
{
    const auto pending = PendingAssignment::stored();
    if (!pending || !isPersonalConfig(pending->config) || !mayReplaceConfig() || pending->at <= 0
        || pending->at < TunnelConfigFile::writtenByAppAt() || pending->isSpent())
        co_return;
    const QString own = *storedPersonalConfig();
    if (pending->config == own)
        co_return VPNLocationService::dropPendingAssignment("connect(): pending equals the stored personal config");
    const bool isWorse = co_await leadsToDeadNode(pending->config, own);
    if (co_await isCancelled() || !PendingAssignment::dropIf(pending->config))
        co_return;
    if (isWorse)
        co_return AppLogger::vpn.error("Pending assignment dropped — its node doesn't answer, and the stored one does");
    storePersonalConfig(pending->config);
    AppLogger::vpn.info("Pending assignment dropped — connect() adopted it as the personal config (source=%s)",
                        pending->source.value_or("?"));
}

Task<> PersonalConfig::leaveDeadLocation()
{
    manager_.entries().noteLocationTried();
    const auto findAnother = [this]() -> Task<> {
        if (ImportedSource::stored())
            co_return;
        co_await reportDeadNode("dead_location");
        if (const auto fresh = co_await fetchFreshPersonalConfig("dead_location"))
            storePersonalConfig(*fresh);
    };
    co_await manager_.flow().reconnect("dead_location", {.whileDown = findAnother});
}

Task<> PersonalConfig::reportDeadNode(QString reason)
{
    if (!mayReplaceConfig())
        co_return;
    if (!ClientPolicy::takeReplacementAsk(logLine)) {
        AppLogger::vpn.info("Dead node (%s) not reported — the shared series is exhausted", reason);
    } else if (const auto replacement = co_await requestReplacementNode()) {
        storePersonalConfig(*replacement);
        // If it were left waiting, it would take the place of a fresher one at the connect.
        PendingAssignment::dropIf(*replacement);
        AppLogger::vpn.info("Dead node (%s): server gave a replacement — stored as the personal config", reason);
    }
}

void PersonalConfig::erasePersonalState()
{
    manager_.flow().disconnect(true);
    eraseAllTraces();
}

TaskOwner::Started<bool> PersonalConfig::eraseAllTraces()
{
    eraseRecords();
    for (const QString name : {"vpn_config.json", "vpn_cache_trusttunnel.txt", "config", "config.toml", "vpn_config",
                               "configuration", "tt_config.toml", "packet_zuriru_log.txt", "packet_zuriru_log.old.txt",
                               "packet_zuriru_init.txt", "connect_debug.txt", "connection_info.dat"}) {
        for (const auto &file : {AppGroup::file(name), AppGroup::file("Documents/" + name)}) {
            if (file)
                Files::remove(*file);
        }
    }
    return tasks_.start([this]() -> Task<bool> {
        co_await manager_.profile().waitForVPNManagerReady();
        co_await manager_.profile().onDemand.disableOnDemand(true).ended();
        if (!manager_.profile().current())
            co_return co_await systemHasVPNProfiles() == false;
        try {
            co_await manager_.profile().update(
                [](VPNSettings &profile) { ProfileDocument::removeFrom(profile.configuration); });
            co_return true;
        } catch (const VPNError &error) {
            AppLogger::vpn.error("The VPN profile could not be emptied: %s", error.what());
            co_return false;
        }
    });
}

Task<> PersonalConfig::handleAccountDeleted()
{
    AppLogger::vpn.error("Account deleted — stopping the tunnel and erasing the personal config");
    manager_.flow().disconnect(true);
    eraseRecords();
    co_await manager_.profile().removeProfiles();
}

void PersonalConfig::eraseRecords()
{
    // An answer that is still on its way would bring back what is erased here.
    AccountEpoch::advance();
    removeZuriruMarker();
    cache.remove();
    removeCachedPersonalConfig();
    prefetched_.reset();
    assignedGroup_.reset();
    rules.forget();
    ImportedSource::note({});
    manager_.entries().erase();
    PendingAssignment::drop();
    AppliedNode::clear();
    PlannedTeardown::clear();
    ClientPolicy::forgetBudgets();
    TrustZuriruConfig::forgetEntryDNS();
    manager_.channel().forget();
}
