/*
 * Keeps the list of VPN locations, restores it from the defaults, refreshes it from the service,
 * and works out which location a group, a host or the running tunnel belongs to. Callers that want
 * a load share the task in inFlightLoad_. It runs load(), which hands a reply to apply(), and that
 * swaps the list, caches it and publishes the host and label maps. Lookups by group read
 * locations_ alone, while lookups by host fall back on the entries. A load that has a token emits
 * changed() at its start and at its end, so that listeners see isLoading() flip.
 */
#include "TAVIONE/connection/location/VPNLocationService.h"

#include "Platform/defaults/Defaults.h"
#include "Platform/json/Json.h"
#include "Platform/tasks/Timing.h"
#include "Platform/texts/Texts.h"
#include "Platform/world/World.h"
#include "TAVICore/account/AccountEpoch.h"
#include "TAVICore/api/APIClient.h"
#include "TAVICore/api/APIError.h"
#include "TAVICore/brand/AppGroup.h"
#include "TAVICore/catalogue/CatalogueAPI.h"
#include "TAVICore/catalogue/SignedVPNEntries.h"
#include "TAVICore/catalogue/VPNEntries.h"
#include "TAVICore/events/ClientEventQueue.h"
#include "TAVICore/log/AppLogger.h"
#include "TAVICore/policy/ClientPolicy.h"
#include "TAVICore/tunnel/TunnelRecords.h"
#include "TAVIONE/connection/VPNManager.h"
#include "TAVIONE/connection/entries/EntryChooser.h"
#include "TAVIONE/connection/location/LocationSwitchCoordinator.h"
#include "TAVIWidgetCore/snapshot/WidgetLabels.h"

static constexpr auto cacheKey = "vpn_locations_cache_v2";
static constexpr auto cacheDateKey = "vpn_locations_cache_v2_date";
static constexpr auto cacheVersionKey = "vpn_locations_cache_v2_version";
static constexpr auto defaultKey = "vpn_default_group";

VPNLocationService &VPNLocationService::shared()
{
    return World::shared<VPNLocationService>();
}

VPNLocationService::VPNLocationService()
{
    const auto &defaults = Defaults::standard();
    // A cache that is absent or can't be decoded leaves the list empty, as it was constructed.
    locations_ = tryDecode<QList<VPNLocation>>(defaults.get(cacheKey, QByteArray())).value_or(locations_);
    defaultGroup_ = defaults.get<QString>(defaultKey);
    loadSelection();
}

std::optional<QString> VPNLocationService::errorMessage() const
{
    return errorKey_ ? std::optional(localized(errorKey_)) : std::nullopt;
}

void VPNLocationService::forgetList()
{
    Defaults::standard().removeAll({cacheKey, cacheDateKey, cacheVersionKey, defaultKey});
    locations_.clear();
    defaultGroup_.reset();
    errorKey_ = nullptr;
    // Without this handle, the next joinOrLoadLocations() starts a load of its own instead of
    // joining one from before the list was forgotten.
    inFlightLoad_.reset();
    Q_EMIT changed();
}

Task<> VPNLocationService::loadLocations(Seconds timeout)
{
    // Replaces the handle even while a load is running, so that the caller gets a request that
    // begins now. Later joiners wait for this one too.
    inFlightLoad_ = tasks_.start(load(timeout));
    co_await joinOrLoadLocations(timeout);
}

Task<> VPNLocationService::joinOrLoadLocations(Seconds timeout)
{
    if (!inFlightLoad_ || inFlightLoad_->isDone())
        inFlightLoad_ = tasks_.start(load(timeout));
    try {
        // Waits on a copy of the handle, because forgetList() or another loadLocations() may reset
        // or replace the member in the meantime.
        co_await Task<>(*inFlightLoad_);
    } catch (const TaskCancelled &) {
    }
}

Task<> VPNLocationService::load(Seconds timeout)
{
    // Without a token the load ends here, with no request and no changed(). The flag then stops
    // pollWhileScreenShown() just as a 401 does.
    lastLoadUnauthorized_ = !APIClient::shared().hasAuthToken();
    if (lastLoadUnauthorized_)
        co_return;
    // Taken before the request, so that a reply or failure that comes in after the account has
    // changed touches neither the list, the error nor the flag.
    const AccountEpoch asked;
    // A counter, not a flag: loadLocations() can start a load while an earlier one still runs, and
    // isLoading() must stay true until the last has ended.
    ++runningLoads_;
    Q_EMIT changed();
    try {
        const auto response = co_await withTimeout(timeout, api::fetchVPNLocations());
        if (asked.isCurrent())
            apply(response);
    } catch (const std::exception &) {
        AppLogger::vpn.error("Failed to load VPN locations: %@", std::current_exception());
        const auto error = errorAs<APIError>(std::current_exception());
        if (asked.isCurrent() && error && error->httpStatusCode == 401)
            lastLoadUnauthorized_ = true;
        // A failed refresh sets the error only when there is no list to fall back on. Otherwise
        // the older list stays, and errorKey_ is left as it was.
        if (asked.isCurrent() && locations_.isEmpty())
            errorKey_ = textKey("failed_to_load");
    }
    --runningLoads_;
    Q_EMIT changed();
}

void VPNLocationService::apply(const VPNLocationsResponse &response)
{
    const auto dropped = response.droppedLocationCount;
    if (dropped > 0) {
        AppLogger::vpn.error("VPN locations: %ld row(s) failed to decode and were skipped — a server row is malformed",
                             dropped);
        ClientEventQueue::shared().track({.event = "vpn_locations_row_dropped",
                                          .result = QString::number(dropped),
                                          .detail = formatted(u"%ld kept", response.locations.size())});
    }
    // An empty reply never replaces a filled list. With 12 rows held and a reply whose 3 rows all
    // failed to decode, the 12 stay, the error is set, and neither date nor version is stored, so
    // the list looks no fresher than before.
    if (response.locations.isEmpty() && !locations_.isEmpty()) {
        AppLogger::vpn.error("VPN locations: response yielded 0 usable rows (dropped %ld) — keeping the previous list",
                             dropped);
        errorKey_ = textKey("failed_to_load");
        return;
    }

    locations_ = response.locations;
    // A reply that names no default group keeps the earlier one.
    if (response.defaultGroup)
        defaultGroup_ = response.defaultGroup;
    lastLoadUnauthorized_ = false;
    sanitizeSelection();

    auto &defaults = Defaults::standard();
    defaults.set(cacheDateKey, Clock::shared().date());
    defaults.set(cacheVersionKey, response.locationsVersion);
    // A list with dropped rows is not written to the cache, so that an earlier complete list there
    // is not overwritten by a partial one.
    if (dropped > 0) {
        AppLogger::vpn.error("VPN locations: %ld row(s) dropped — list shown but NOT cached", dropped);
    } else {
        defaults.set(cacheKey, encode(locations_));
        defaults.set(defaultKey, defaultGroup_);
    }
    publishHostGroupMap();
    publishLocationLabels();

    errorKey_ = nullptr;
    // Gets here only if the list was empty before as well, since an empty reply to a filled list
    // has returned above.
    if (locations_.isEmpty()) {
        AppLogger::vpn.error("VPN locations: the service sent an empty list and none is cached — telling the person");
        errorKey_ = textKey("vpn_locations_none_available");
    }
}

Task<> VPNLocationService::pollWhileScreenShown()
{
    // joinOrLoadLocations() swallows a cancellation, so the loop has to ask for itself or it would
    // go on loading.
    while (!co_await isCancelled()) {
        co_await joinOrLoadLocations();
        if (lastLoadUnauthorized_) {
            AppLogger::vpn.info("locations poll: 401 — stopped until the screen is shown again");
            co_return;
        }
        co_await sleep(Seconds(ClientPolicy::value("locationsScreenPollSec")));
    }
}

std::optional<QDateTime> VPNLocationService::cacheDate() const
{
    return Defaults::standard().get<QDateTime>(cacheDateKey);
}

Seconds VPNLocationService::staleAfter()
{
    const Seconds stored(Defaults::standard().get("vpn_locations_stale_sec", 0.0));
    // A stored value below a minute, or none at all, gives ten minutes: 0 and 45 both become 600,
    // while 90 stays 90.
    return stored >= 60s ? stored : 600s;
}

bool VPNLocationService::isListStale() const
{
    const auto date = cacheDate();
    const auto age = date ? Clock::shared().ageOf(date->toSecsSinceEpoch()) : std::nullopt;
    // A list without a date, or with an age that the clock can't give, counts as stale. At a limit
    // of 600 s, a list of exactly 600 s is still fresh.
    return !age || *age > staleAfter();
}

bool VPNLocationService::isLocationCacheOutdated() const
{
    const auto named = ServerLocationsVersion::stored();
    // As long as no version has been named, nothing is outdated. A named version with none stored
    // beside the cache does count as outdated.
    return !named.isEmpty() && named != Defaults::standard().get<QString>(cacheVersionKey);
}

std::optional<VPNLocation> VPNLocationService::location(const Group &group) const
{
    // An unset group matches no row. The comparison minds upper and lower case, unlike the one in
    // isSelectable().
    const auto found = std::ranges::find_if(locations_, [&](const auto &each) { return each.group == group; });
    return found == locations_.end() ? std::nullopt : std::optional(*found);
}

std::optional<VPNLocation> VPNLocationService::assignedLocation() const
{
    const auto found = std::ranges::find_if(locations_, [](const auto &each) { return each.isAssigned == true; });
    return found == locations_.end() ? std::nullopt : std::optional(*found);
}

bool VPNLocationService::isSelectable(const Group &group) const
{
    // The row's own isSelectable decides when it is set, even for a row that is inactive or
    // unhealthy. Only without it must the row be both active and healthy.
    return group && !group->isEmpty() && std::ranges::any_of(locations_, [&](const VPNLocation &each) {
               return each.group.compare(*group, Qt::CaseInsensitive) == 0
                   && each.isSelectable.value_or(each.isActive && each.isHealthy);
           });
}

VPNLocationService::Group VPNLocationService::group(const std::optional<QString> &host) const
{
    if (!host || host->isEmpty())
        return {};
    // The servers in the list come first, so the entries are asked only about a host that the list
    // doesn't name.
    for (const auto &location : locations_) {
        for (const auto &server : location.servers.value_or(QList<VPNLocationServer>())) {
            if (server.hostname.compare(*host, Qt::CaseInsensitive) == 0)
                return location.group;
        }
    }
    const auto ofEntry = entriesHostGroupMap().value(host->toLower());
    return ofEntry.isEmpty() ? Group() : ofEntry;
}

QString VPNLocationService::groupLabel(const std::optional<QString> &host) const
{
    return group(host).value_or(locations_.isEmpty() ? "list_empty" : "unknown");
}

/// A host that two groups claim belongs to neither.
QMap<QString, QString> VPNLocationService::entriesHostGroupMap() const
{
    const auto now = Clock::shared().uptime();
    // The map is reused for 30 s, so newly stored entries can take that long to show up here.
    // Uptime keeps a change of the wall clock from stretching or cutting that time.
    if (entriesHosts_ && now - entriesHosts_->first < 30s)
        return entriesHosts_->second;

    QList<VPNEntry> entries;
    if (const auto block = VPNEntries::shared().storedBlock())
        entries << block->entries;
    if (const auto reserve = SignedVPNEntries::shared().current())
        entries << reserve->entries;

    QMap<QString, QString> groups;
    QSet<QString> contested;
    for (const auto &entry : entries) {
        const auto host = entry.name.toLower(), group = entry.group.value_or("");
        if (host.isEmpty() || group.isEmpty())
            continue;
        // For a new host, value() falls back on this entry's own group, so a first claim is never
        // contested. A host under "de" and again under "de" is fine; under "de" and then "nl" it
        // is contested.
        if (groups.value(host, group) != group)
            contested << host;
        groups[host] = group;
    }
    // Contested hosts go only after the loop. Removed inside it, a third entry for the same host
    // would put it back.
    for (const auto &host : contested)
        groups.remove(host);
    entriesHosts_ = {now, groups};
    return groups;
}

void VPNLocationService::publishHostGroupMap() const
{
    auto groups = entriesHostGroupMap();
    // Servers in the list overwrite what the entries say, the same precedence as in group(). A
    // host that was contested among the entries gets a group again if the list names it.
    for (const auto &location : locations_) {
        for (const auto &server : location.servers.value_or(QList<VPNLocationServer>())) {
            if (!server.hostname.isEmpty())
                groups[server.hostname.toLower()] = location.group;
        }
    }
    if (!groups.isEmpty())
        HostGroupMap::merge(groups);
}

void VPNLocationService::publishLocationLabels() const
{
    // An empty list leaves the labels that were published earlier in place.
    if (locations_.isEmpty())
        return;
    QVariantMap names, flags;
    for (const auto &location : locations_) {
        names[location.group] = location.displayName();
        if (!location.flag.value_or("").isEmpty())
            flags[location.group] = *location.flag;
    }
    setLocationLabels(names, flags);
}

std::optional<QString> VPNLocationService::displayName(const Group &group) const
{
    const auto listed = location(group);
    return listed ? std::optional(listed->displayName()) : std::nullopt;
}

/// A location that isn't listed is made up from what its entry says.
std::optional<VPNLocation> VPNLocationService::runningLocation() const
{
    const auto &entries = VPNManager::shared().entries();
    const auto group = entries.currentGroup();
    if (const auto listed = location(group))
        return listed;
    const auto entry = entries.currentEntry();
    if (!group || !entry)
        return {};
    return VPNLocation{.group = *group,
                       .city = entry->location.value_or(*group),
                       .countryCode = entry->countryCode.value_or(""),
                       .flag = entry->flag};
}

std::optional<VPNLocation> VPNLocationService::displayedLocation() const
{
    const auto running = VPNManager::shared().entries().currentGroup();
    // Without a tunnel, that is only where the last one was, or where an attempt is: the person's pick says more.
    const bool isUp = VPNManager::shared().status.get() == VPNStatus::connected;
    // With a pick of "nl" and a last tunnel in "de", this gives "de" while the tunnel is up and
    // "nl" when it is not. Without a pick, the running group counts in both cases.
    auto group = running && (isUp || !explicitSelection()) ? running : explicitSelection();
    // During a switch the selected group beats both, so that the screens show the target and not
    // the place being left.
    if (LocationSwitchCoordinator::shared().isSwitching() && selectedGroup_.get())
        group = selectedGroup_.get();
    else if (!isUp && VPNManager::shared().connectGaveUp && !explicitSelection())
        return {}; // The last place that failed is nobody's choice.
    // Only the running group may be made up from its entry. A picked group that the list lacks
    // gives nothing.
    return group == running ? runningLocation() : location(group);
}

std::optional<VPNLocationService::Label> VPNLocationService::connectedLocationLabel() const
{
    const auto &manager = VPNManager::shared();
    const auto group = manager.entries().currentGroup().value_or("");
    if (manager.status.get() != VPNStatus::connected || manager.isCheckingTraffic()
        || LocationSwitchCoordinator::shared().isSwitching() || group.isEmpty())
        return {};

    const auto published = locationLabel(group);
    const auto location = runningLocation().value_or(VPNLocation());
    Label label{group, group, location.flag};
    // The last name that isn't empty wins: the published one over the location's own, and that
    // over the bare group. The flag below follows the same preference for the published label.
    for (const auto &name : {location.displayName(), published.name}) {
        if (!name.isEmpty())
            label.name = name;
    }
    if (!published.flag.isEmpty())
        label.flag = published.flag;
    return label;
}
