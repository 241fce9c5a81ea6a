#include "TAVIONE/connection/config/RunningRules.h"

#include "Platform/defaults/Defaults.h"
#include "Platform/tasks/Timing.h"
#include "Platform/values/Until.h"
#include "Platform/vpn/VPNClient.h"
#include "TAVICore/account/AccountEpoch.h"
#include "TAVICore/log/AppLogger.h"
#include "TAVICore/protection/DNSProtectionFlags.h"
#include "TAVICore/protection/DNSProtectionZuriruRules.h"
#include "TAVICore/tunnel/ConfigLink.h"
#include "TAVICore/tunnel/DeadNode.h"
#include "TAVICore/tunnel/RoutingLists.h"
#include "TAVICore/tunnel/TrustZuriruConfig.h"
#include "TAVICore/tunnel/TunnelConfigFile.h"
#include "TAVIONE/connection/VPNManager.h"
#include "TAVIONE/connection/channel/ServiceChannel.h"
#include "TAVIONE/connection/config/PersonalConfig.h"
#include "TAVIONE/connection/flow/ConnectFlow.h"
#include "TAVIONE/connection/location/LocationSwitchCoordinator.h"
#include "TAVIONE/connection/recovery/TunnelRecovery.h"

static constexpr auto tunnelRulesKey = "runningTunnelRules";
/// The rules need no fresh configuration, only changed resolvers do.
static constexpr auto fetchLimit = 15s;

/// A digest of the protection's rules and the bypass list, which names no site.
static QByteArray storedTunnelRules()
{
    const QString rules = DNSProtectionZuriruRules::tomlLines(DNSProtectionZuriruRules::load())
        + RoutingLists::directAccessDomains().join('\n');
    return QCryptographicHash::hash(rules.toUtf8(), QCryptographicHash::Sha256);
}

/// The link with the resolvers of another.
static QString takingResolvers(const QString &config, const QString &other)
{
    auto link = ConfigLink::parse(config).value_or(ConfigLink());
    const auto source = ConfigLink::parse(other).value_or(ConfigLink());
    const QStringList names{"dns", "dns_fallback"};
    if (std::ranges::all_of(names, [&](const QString &name) { return link.value(name) == source.value(name); }))
        return config;
    link.query.removeIf([&](const ConfigLink::Item &item) { return names.contains(item.first); });
    for (const auto &name : names) {
        if (const auto servers = source.value(name))
            link.query << ConfigLink::Item(name, *servers);
    }
    return link.text();
}

static QStringList storedResolvers()
{
    const auto stored = TrustZuriruConfig::storedEntryDNS();
    return stored ? stored->dns + stored->fallback : QStringList();
}

RunningRules::RunningRules(VPNManager &manager) : manager_(manager)
{
    if (const auto personal = storedPersonalConfig())
        TrustZuriruConfig::storeEntryDNS(*personal);
    // A tunnel that is found running has started with what is stored, since only the application changes that. A last
    // run that ended between a change and its reconnect has left the older rules noted.
    noteTunnelRules();
    tunnelRules_ = Defaults::standard().get(tunnelRulesKey, tunnelRules_);
    // A tunnel reads both when it starts and never again, not even when its engine reconnects.
    starts_ = VPNClient::shared().observeStatus([this](const QString &, TunnelStatus status) {
        if (status == TunnelStatus::connecting)
            noteTunnelRules();
        Defaults::standard().set(tunnelRulesKey, isActive(status) ? std::optional(tunnelRules_) : std::nullopt);
    });
}

void RunningRules::noteTunnelRules()
{
    tunnelRules_ = storedTunnelRules();
    tunnelResolvers_ = storedResolvers();
}

bool RunningRules::runsOnOldRules() const
{
    return tunnelRules_ != storedTunnelRules();
}

/// A link to an entry takes the resolvers that are stored at its start; any fetch since may have brought others.
bool RunningRules::runsOnOldResolvers() const
{
    return tunnelResolvers_ != storedResolvers() && TrustZuriruConfig::entryNumber(appGroupZuriruConfig());
}

Task<> RunningRules::startIsOver() const
{
    // A tunnel that a pick is moving takes the rules along, and a reconnect would call the move off.
    co_await LocationSwitchCoordinator::shared().moveEnded();
    const auto isOver = [](const VPNStatus &status) { return status != VPNStatus::connecting; };
    while (!isOver(manager_.status) && co_await until(manager_.status, isOver)) {}
}

Task<bool> RunningRules::reconnectForProtectionChange(Task<> requests)
{
    if (manager_.channel().isOnBundledServiceAccount())
        co_return false;
    const AccountEpoch asked;
    QString fresh;
    try {
        fresh =
            (co_await withTimeout(fetchLimit, manager_.config().fetchConfigWithRetries(2, "protection_toggle"))).config;
    } catch (...) {
        AppLogger::vpn.error("Protection: fresh config did not arrive: %s", std::current_exception());
    }
    const bool isDead = co_await leadsToDeadNode(fresh, storedPersonalConfig().value_or(""));
    // A pick may have brought another one meanwhile.
    const auto stored = storedPersonalConfig();
    if (stored && isDead) {
        AppLogger::vpn.error("Protection: the config's node %s doesn't answer — taking only its resolvers",
                             configHost(fresh).value_or("?"));
        fresh = takingResolvers(*stored, fresh);
    }
    if (!asked.isCurrent() || co_await isCancelled())
        co_return false;

    const bool hasArrived = isPersonalConfig(fresh);
    const bool isOther = hasArrived && stored && stored != fresh;
    const bool hasOtherResolvers = hasArrived && TrustZuriruConfig::storeEntryDNS(fresh);
    if (stored && (isOther || hasOtherResolvers))
        storePersonalConfig(fresh);
    co_await requests;
    co_await startIsOver();
    // A tunnel on this very link has its resolvers already, and the rules need no fresh configuration.
    const bool hasMoved = isOther || (hasOtherResolvers && appGroupZuriruConfig() != fresh);
    const bool isBehind = (hasMoved && manager_.flow().followsAccount()) || runsOnOldResolvers() || runsOnOldRules();
    if (manager_.status.get() != VPNStatus::connected || manager_.isOnServiceChannel() || !isBehind)
        co_return hasArrived;
    AppLogger::vpn.info("Protection: DNS changed — reconnecting");
    co_return co_await (reconnecting = reconnect());
}

/// Ends when a tunnel is up again, or nobody is raising one any more.
Task<bool> RunningRules::reconnect()
{
    const bool isStarted = co_await manager_.flow().reconnect("protection_change");
    const auto &isRecovering = manager_.recovery().drops.isAutoReconnectInProgress;
    const auto isDecided = [](const VPNStatus &shown) { return shown != VPNStatus::connecting; };
    while (co_await until(manager_.effectiveStatus, isDecided) && co_await until(isRecovering, std::logical_not<>())
           && (!isDecided(manager_.effectiveStatus) || isRecovering)) {}
    co_return isStarted;
}

bool RunningRules::takeResolverRefresh()
{
    const bool isProtected = DNSProtectionFlags::mayBeProtected();
    const bool isMissing = !TrustZuriruConfig::storedEntryDNS() || runsOnOldResolvers();
    return isProtected && isMissing && !manager_.isOnServiceChannel() && !std::exchange(entryDNSRefreshTried_, true);
}
