#include "TAVIONE/connection/entries/EntryUpdates.h"

#include "Platform/tasks/Timing.h"
#include "TAVICore/api/APIError.h"
#include "TAVICore/catalogue/CatalogueAPI.h"
#include "TAVICore/log/AppLogger.h"
#include "TAVIONE/connection/VPNManager.h"
#include "TAVIONE/connection/channel/ServiceChannel.h"
#include "TAVIONE/connection/config/PersonalConfig.h"
#include "TAVIONE/connection/entries/EntryChooser.h"
#include "TAVIONE/connection/flow/ConnectFlow.h"
#include "TAVIONE/connection/location/VPNLocationService.h"
#include "TAVIONE/connection/traffic/TrafficWatch.h"
#include "TAVIONE/network/NetworkInfo.h"

namespace {

constexpr auto netListsLifetime = 600s;
constexpr Seconds staleBlockLimit = 5s;

std::optional<QString> assignedGroup()
{
    const auto block = VPNEntries::shared().storedBlock();
    return block && block->assigned ? block->assigned->group : std::nullopt;
}

} // namespace

Task<> EntryUpdates::entriesUpdated()
{
    // The service tells these news inside a person's tunnel only.
    if (manager_.status.get() != VPNStatus::connected || manager_.channel().isOnBundledServiceAccount()
        || !manager_.entries().currentEntriesBlock())
        co_return;
    update_.cancel();
    const auto update = update_ = tasks_.start(askForUpdate());
    co_await update.ended();
}

Task<> EntryUpdates::askForUpdate()
{
    const int generation = manager_.flow().connectGeneration();
    const auto before = assignedGroup();
    try {
        const auto update = co_await api::fetchVPNEntriesUpdates(manager_.entries().lastConnectEntryId());
        if (const auto group = assignedGroup(); before && group && group != before)
            VPNLocationService::shared().noteServerMove(*group);
        if (update.reconnect != "now")
            co_return;
    } catch (const APIError &error) {
        AppLogger::vpn.info("Entries update failed: %s", error.what());
        co_return;
    }
    co_await manager_.traffic().trafficCheckEnded();
    if (manager_.flow().isUndisturbedSince(generation))
        manager_.config().assignment.remoteServerChangeRequested("entries");
}

bool EntryUpdates::areNetListsStale() const
{
    const auto age = VPNEntries::shared().listsAge();
    return !age || Seconds(*age) >= netListsLifetime || (netListsNet_ && netListsNet_ != NetworkInfo::kind());
}

Task<> EntryUpdates::fetchNetLists(QString reason, std::optional<Seconds> wait)
{
    if (!netLists_.state() || netLists_.isDone() || netListsNet_ != NetworkInfo::kind()) {
        netLists_.cancel();
        netListsNet_ = NetworkInfo::kind();
        netLists_ = tasks_.start(askForNetLists(reason));
    }
    try {
        co_await (wait ? withTimeout(*wait, netLists_) : waitFor(netLists_));
    } catch (const TimedOut &) {
    } catch (const TaskCancelled &) {
    }
}

Task<> EntryUpdates::askForNetLists(QString reason)
{
    try {
        co_await api::fetchVPNNetLists();
    } catch (const APIError &error) {
        AppLogger::vpn.info("Network lists (%s) failed: %s", reason, error.what());
    }
}

Task<> EntryUpdates::refreshStaleEntriesBlock(QString group, Seconds budget)
{
    const auto isListed = [&] {
        const auto block = VPNEntries::shared().current();
        return block && entriesBlockContainsGroup(*block, group);
    };
    if (budget < 1s || !hasStoredEntriesBlock() || isListed())
        co_return;
    QString outcome = "ok";
    try {
        // The configuration brings the block along, inside the tunnel and outside.
        co_await withTimeout(std::min(budget, staleBlockLimit), manager_.config().fetchVPNConfig("stale_block"));
    } catch (...) {
        outcome = describe(std::current_exception());
    }
    AppLogger::vpn.info("LocationSwitch: stale block refresh for %s — %s, listed=%s", group, outcome, isListed());
}
