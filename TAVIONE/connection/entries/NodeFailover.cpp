#include "TAVIONE/connection/entries/NodeFailover.h"

#include "Platform/tasks/Timing.h"
#include "TAVICore/log/AppLogger.h"
#include "TAVICore/tunnel/ConfigLink.h"
#include "TAVICore/tunnel/TunnelRecords.h"
#include "TAVICore/widget/WidgetReloads.h"
#include "TAVIONE/connection/VPNManager.h"
#include "TAVIONE/connection/config/PersonalConfig.h"
#include "TAVIONE/connection/entries/EntryChooser.h"
#include "TAVIONE/connection/recovery/NetworkWait.h"
#include "TAVIONE/connection/reports/ConnectReporter.h"
#include "TAVIONE/network/EndpointResolver.h"

void NodeFailover::noteApplied(const QString &config)
{
    const auto link = ConfigLink::parse(config).value_or(ConfigLink());
    host_ = link.host.isEmpty() ? std::nullopt : std::optional(link.host);
    port_ = link.port;
    AppliedNode::setHost(link.host);
    AppliedNode::setPort(port_);
}

void NodeFailover::recordAppliedGroup()
{
    // A tunnel that rose by itself may be on another node, and has recorded that.
    if (host_ != AppliedNode::host()) {
        restoreEntryMemory();
    } else if (const auto group = manager_.entries().currentGroup()) {
        AppliedNode::setGroup(*group);
        reloadAllTimelines();
    }
}

void NodeFailover::restoreEntryMemory()
{
    if (AppliedNode::host().isEmpty())
        return;
    host_ = AppliedNode::host();
    port_ = AppliedNode::port();
    AppLogger::vpn.info("Applied node restored: %s:%ld", *host_, port_.value_or(0));
}

QString NodeFailover::applyEndpointOverride(const QString &config) const
{
    auto link = ConfigLink::parse(config);
    if (!link || !standIn_ || link->host.compare(standIn_->host, Qt::CaseInsensitive) != 0)
        return config;
    const auto &node = standIn_->endpoint;
    AppLogger::vpn.error("Endpoint failover: %s → %s:%ld", link->host, node.domain, node.port);
    // These parts of the link would lead the tunnel to the old node all the same.
    if (link->host.compare(node.domain, Qt::CaseInsensitive) != 0)
        link->query.removeIf(
            [](const auto &item) { return QStringList{"addrs", "sni", "hostname"}.contains(item.first); });
    link->host = node.domain;
    link->port = quint16(node.port);
    return link->text();
}

void NodeFailover::locationChanged()
{
    if (std::exchange(standIn_, {}))
        AppLogger::vpn.info("Location changed — dropping the failover endpoint override");
}

Task<bool> NodeFailover::isNodeAlive()
{
    if (!host_)
        co_return false;
    if (const auto relay = manager_.entries().lastConnectRelay()) {
        const auto answers = co_await EntryProbe::run({{relay->addr, *host_}}, 5s, 0s, Route::OutsideTunnel);
        co_return answers.value(0).ok;
    }
    co_return port_ &&co_await EndpointResolver::probe({*host_, *port_}, 3s);
}

Task<bool> NodeFailover::answersOverRelay() const
{
    QList<EntryProbe::Target> ways;
    for (const auto &relay : manager_.entries().currentEntriesBlock().value_or(VPNEntriesBlock()).relays)
        ways << EntryProbe::Target{relay.addr, host_.value_or("")};
    const auto answers = co_await EntryProbe::run(ways, 3s, 0s, Route::OutsideTunnel);
    co_return std::ranges::any_of(answers, &EntryProbe::Answer::ok);
}

Task<RecoveryVerdict> NodeFailover::downNodeVerdict()
{
    if (NetworkWait::hasNoPath())
        co_return {RecoveryVerdict::noNetwork};
    if (co_await isNodeAlive())
        co_return {RecoveryVerdict::sameNodeAlive};
    const auto endpoint = co_await EndpointResolver::shared().resolve();
    if (!endpoint) {
        // Where only relays work, the direct way has failed, and not the network.
        if (co_await answersOverRelay())
            co_return {RecoveryVerdict::sameNodeAlive};
        co_return {NetworkWait::hasNoPath() ? RecoveryVerdict::noNetwork : RecoveryVerdict::blocked};
    }
    // An imported source has no node but its own. The internet may have returned only after ours was asked.
    const bool stays = endpoint->domain == host_ || ImportedSource::stored() || co_await isNodeAlive();
    co_return {stays ? RecoveryVerdict::sameNodeAlive : RecoveryVerdict::moveTo, *endpoint};
}

Task<> NodeFailover::handleNodeDeath()
{
    if (manager_.entries().recoverFromEntryDown("recovery"))
        co_return;
    const auto old = host_.value_or("unknown");
    try {
        // Where the service is out of reach too, the next attempt doesn't wait for that to show.
        const auto served = co_await withTimeout(15s, manager_.config().fetchConfigWithRetries(1, "node_death"));
        storePersonalConfig(served.config);
        if (const auto host = configHost(served.config); host && host != old) {
            AppLogger::vpn.error("Recovery: node %s is down — server reassigned to %s", old, *host);
            ConnectReporter::reportFailover("recovery_move", host);
        } else {
            AppLogger::vpn.error(
                "Recovery: node %s is down and the server still assigns it — retrying the same address", old);
            ConnectReporter::reportFailover("recovery_stuck", old);
        }
    } catch (const TaskCancelled &) {
    } catch (...) {
        AppLogger::vpn.error("Recovery: node %s is down and the config refetch failed — retrying the same address",
                             old);
        ConnectReporter::reportFailover("recovery_stuck", "refetch_failed");
    }
}
