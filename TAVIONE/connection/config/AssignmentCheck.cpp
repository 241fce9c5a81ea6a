#include "TAVIONE/connection/config/AssignmentCheck.h"

#include "Platform/defaults/Defaults.h"
#include "TAVICore/api/APIClient.h"
#include "TAVICore/api/APIError.h"
#include "TAVICore/connection/VPNConfigAPI.h"
#include "TAVICore/events/ClientEventQueue.h"
#include "TAVICore/events/PendingEvents.h"
#include "TAVICore/log/AppLogger.h"
#include "TAVICore/policy/ClientPolicy.h"
#include "TAVICore/tunnel/ConfigLink.h"
#include "TAVICore/tunnel/TunnelRecords.h"
#include "TAVIONE/connection/VPNManager.h"
#include "TAVIONE/connection/channel/ServiceChannel.h"
#include "TAVIONE/connection/config/PersonalConfig.h"
#include "TAVIONE/connection/entries/EntryChooser.h"
#include "TAVIONE/connection/flow/ConnectFlow.h"
#include "TAVIONE/connection/location/LocationSwitchCoordinator.h"
#include "TAVIONE/connection/location/VPNLocationService.h"

namespace {

constexpr auto staleKey = "vpn_locations_stale_sec";

ClientEventQueue::Event eventOf(const QMap<QString, QString> &record)
{
    const auto field = [&](const char *name) {
        return record.contains(name) ? std::optional(record[name]) : std::nullopt;
    };
    const double at = record["at"].toDouble();
    return {.event = record["key"],
            .reason = field("reason"),
            .result = field("result"),
            .detail = field("detail"),
            .context = QJsonDocument::fromJson(record["ctx"].toUtf8()).object(),
            .clientTs = at > 0 ? std::optional(qRound64(at * 1000)) : std::nullopt};
}

/// Queues what the tunnel has left to be told. True when the service has refused its token.
bool reportTunnelEvents()
{
    bool wasRefused = false;
    takePendingClientEvents([&](const QList<QMap<QString, QString>> &records) {
        auto &queue = ClientEventQueue::shared();
        for (const auto &record : records) {
            wasRefused |= record["key"] == "assignment_poll" && record["result"] == "unauthorized";
            queue.track(eventOf(record));
        }
        queue.persistNow();
    });
    return wasRefused;
}

} // namespace

void absorbPolicy(const QJsonObject &policy)
{
    ClientPolicy::absorb(policy);
    if (policy["locationsStaleSec"].isDouble())
        Defaults::standard().set(staleKey, ClientPolicy::value("locationsStaleSec"));
}

void AssignmentCheck::checkAssignment(const QString &reason, bool force)
{
    const auto now = Clock::shared().sinceBoot();
    const bool isDue = force || !checkedAt_ || now - *checkedAt_ >= VPNLocationService::staleAfter();
    if (!isDue || isChecking_ || !APIClient::shared().hasAuthToken())
        return;
    checkedAt_ = now;
    isChecking_ = true;
    tasks_.start([this, reason]() -> Task<> {
        try {
            co_await check(reason);
        } catch (...) {
            AppLogger::vpn.info("Assignment check (%s) failed: %s", reason, std::current_exception());
        }
        isChecking_ = false;
    });
}

Task<> AssignmentCheck::check(QString reason)
{
    if (reportTunnelEvents())
        co_await APIClient::shared().refreshTokenCoalesced();
    if (manager_.channel().isOnBundledServiceAccount())
        co_return;

    const auto verdict = co_await api::fetchVPNAssignment(AppliedNode::group(), AppliedNode::host());
    if (verdict) {
        absorbPolicy(verdict->policy.value_or(QJsonObject()));
        ServerLocationsVersion::remember(verdict->locationsVersion.value_or(""));
    }
    if (auto &locations = VPNLocationService::shared(); locations.isLocationCacheOutdated())
        tasks_.start(locations.joinOrLoadLocations());
    auto &entries = manager_.entries();
    if (manager_.status.get() == VPNStatus::connected && entries.currentEntriesBlock())
        co_await entries.updates.entriesUpdated();
    else if (!verdict || verdict->refetchConfig.value_or(false))
        co_await adoptAssignedConfig(reason, verdict && verdict->reconnect == "now");
}

Task<> AssignmentCheck::adoptAssignedConfig(QString reason, bool movesNow)
{
    auto &locations = VPNLocationService::shared();
    const int generation = manager_.flow().connectGeneration();
    const auto fresh = co_await manager_.config().fetchFreshPersonalConfig("server_change_" + reason);
    if (!fresh)
        co_return;
    storePersonalConfig(*fresh);

    if (AppliedNode::host().isEmpty() || configHost(*fresh) == AppliedNode::host())
        co_return;
    if (const auto &group = manager_.config().lastAssignedGroup())
        locations.noteServerMove(*group);
    if (movesNow && manager_.flow().isUndisturbedSince(generation))
        remoteServerChangeRequested(reason);
}

void AssignmentCheck::remoteServerChangeRequested(const QString &trigger)
{
    tasks_.start(applyRemoteServerChange(trigger));
}

Task<> AssignmentCheck::applyRemoteServerChange(QString trigger)
{
    // A source or a location that the person is choosing is not the service's to change.
    if (isApplying_ || manager_.status.get() != VPNStatus::connected || !manager_.flow().followsAccount()
        || LocationSwitchCoordinator::shared().isSwitching()
        || !ClientPolicy::takeServerReconnect([](const QString &line) { AppLogger::vpn.info("%s", line); }))
        co_return;
    isApplying_ = true;
    const bool hasMoved = co_await manager_.flow().reconnect("server_change_" + trigger);
    isApplying_ = false;
    if (!hasMoved)
        ClientPolicy::refundServerReconnect();
}
