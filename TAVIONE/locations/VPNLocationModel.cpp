/*
 * Feeds the location picker: the rows, which of them is current, the progress of a switch, and the
 * alerts. Two refreshes keep it up to date: listChanged() rebuilds the rows when locations or
 * language change, and findCurrent() only looks up the current row again and emits changed().
 * Loading, error and network state aren't stored here but read from the shared services when asked
 * for. choose() either hands a pick to the switch coordinator or explains why it can't be made.
 * Work in tasks_ lasts only while the picker is shown.
 */
#include "TAVIONE/locations/VPNLocationModel.h"

#include "Platform/texts/Texts.h"
#include "Platform/values/Messages.h"
#include "TAVICore/events/Telemetry.h"
#include "TAVICore/log/AppLogger.h"
#include "TAVICore/network/NetworkMonitor.h"
#include "TAVICore/tunnel/TunnelRecords.h"
#include "TAVIONE/connection/VPNManager.h"
#include "TAVIONE/connection/config/StoredConfig.h"
#include "TAVIONE/connection/location/LocationSwitchCoordinator.h"
#include "TAVIONE/connection/location/VPNLocationService.h"
#include "TAVIONE/locations/LocationRow.h"
#include "TAVIONE/messages/NoticeGroup.h"
#include "TAVIONE/shell/CachedUserRole.h"

namespace {

VPNLocationService &service()
{
    return VPNLocationService::shared();
}

/// Whether a press would connect there, and a tunnel that is up is there.
bool isSettledAt(const QString &group)
{
    // Being displayed isn't enough: the group must also be the explicit selection, with no switch
    // under way and neither a selected profile nor an imported source.
    const auto here = service().displayedLocation();
    return !LocationSwitchCoordinator::shared().isSwitching() && here && here->group == group
        && service().explicitSelection() == group && !selectedProfileURL() && !ImportedSource::stored();
}

} // namespace

VPNLocationModel::VPNLocationModel()
{
    // Each value gets its own observation, kept in observations_, and all lead to findCurrent().
    const auto follow = [this](const auto &...values) {
        (observations_.push_back(values.observe([this](const auto &) { findCurrent(); })), ...);
    };
    const auto &vpn = VPNManager::shared();
    // The network values don't move the current row, but the changed() that findCurrent() emits
    // also makes the view read switchText() and isOffline() again.
    follow(vpn.status, vpn.effectiveStatus, vpn.connectGaveUp, service().selectedGroup(),
           NetworkMonitor::shared().isConnected, NetworkMonitor::shared().hasMeasuredPath);
    // The rows hold finished texts, so a new language needs them rebuilt. The first call is
    // skipped because the constructor ends with listChanged() itself.
    observations_.push_back(
        Texts::shared().language.observe([this](const QString &) { listChanged(); }, Published<QString>::SkipFirst));
    observations_.push_back(observe<VPNLocationAssignedBySystem>([this] {
        // While the picker is hidden, neither an alert nor a reload is wanted.
        if (!isShown_)
            return;
        tellAssigned();
        reload();
    }));
    connect(&service(), &VPNLocationService::changed, this, &VPNLocationModel::listChanged);
    connect(&LocationSwitchCoordinator::shared(), &LocationSwitchCoordinator::changed, this,
            &VPNLocationModel::findCurrent);
    listChanged();
}

void VPNLocationModel::setShown(bool shown)
{
    // A repeated call with the same value does nothing, so a second poll is never started beside
    // the first.
    if (std::exchange(isShown_, shown) == shown)
        return;
    if (shown) {
        Telemetry::screen("vpn_location");
        tasks_.start(service().pollWhileScreenShown());
    } else {
        // Ends the polling and also a reload() that is still running, since both are in tasks_.
        tasks_.cancelAll();
        VPNManager::shared().dropSwitchProbe();
    }
}

void VPNLocationModel::listChanged()
{
    QList<RowList::Row> rows;
    QSet<QString> groups;
    for (const auto &continent : service().continentGroups()) {
        for (const auto &location : continent.locations) {
            // A group that is listed under several continents gets one row, under the first of
            // them. The group is the row's id, by which findCurrent() searches, so it must stay
            // unique.
            if (!groups.contains(location.group))
                rows << RowList::Row{location.group, QVariant::fromValue(LocationRow::of(location)), continent.title};
            groups << location.group;
        }
    }
    rows_.set(rows);
    // The index refers to the old rows until it is looked up again.
    findCurrent();
}

void VPNLocationModel::findCurrent()
{
    const auto &rows = rows_.rows();
    const auto location = service().displayedLocation();
    const auto row = location ? std::ranges::find(rows, location->group, &RowList::Row::id) : rows.end();
    // It is -1 when no location is displayed or when the displayed one isn't in the list.
    current_ = row == rows.end() ? -1 : int(row - rows.begin());
    Q_EMIT changed();
}

bool VPNLocationModel::isLoading()
{
    return service().isLoading();
}

QString VPNLocationModel::errorMessage()
{
    return service().errorMessage().value_or("");
}

QString VPNLocationModel::switchText()
{
    const auto &coordinator = LocationSwitchCoordinator::shared();
    // A switch that began offline shows no progress until the network is back. One that loses the
    // network on its way keeps its text.
    const bool waitsForNetwork = coordinator.startedOffline() && isOffline();
    return coordinator.isSwitching() && !waitsForNetwork ? locationSwitchText() : QString();
}

bool VPNLocationModel::isOffline()
{
    // Before a path has been measured, isConnected doesn't count, so the device isn't called
    // offline too early.
    return NetworkMonitor::shared().hasMeasuredPath && !NetworkMonitor::shared().isConnected;
}

void VPNLocationModel::choose(const QString &group)
{
    if (isSettledAt(group)) {
        AppLogger::vpn.info("selectLocation: %s is where we already are — nothing to switch", group);
        return;
    }
    const auto location = service().location(group);
    if (!location)
        return;
    // The same fallback as in LocationRow::of(), but without the reason: a row that is dimmed only
    // because of its reason can still be picked.
    if (location->isSelectable.value_or(location->isActive && location->isHealthy)) {
        AppLogger::vpn.info("selectLocation: tapped group=%s previousGroup=%s wasConnected=%s isAdmin=%s", group,
                            service().selectedGroup()->value_or("nil"), VPNManager::shared().status->isActive(),
                            CachedUserRole::isAdmin());
        LocationSwitchCoordinator::shared().pick(group);
        return;
    }
    // A reason counts only if the service itself ruled the location out, not if isActive or
    // isHealthy did. Reasons other than the two below bring no alert.
    const auto reason = location->isSelectable ? location->unselectableReason : std::nullopt;
    if (reason == "assigned_by_system") {
        tellAssigned();
    } else if (reason == "app_version_too_old" && passesNoticeGate(NoticeGroup::update)) {
        const auto needed = location->minVersion.value_or(VPNLocation::MinVersion());
        // The macOS version goes first, then the iOS one; with neither, the message names no
        // version.
        const auto version = needed.macos.value_or(needed.ios.value_or(""));
        alert(localized("vpn_location_update_required_title"),
              version.isEmpty() ? localized("vpn_location_update_required_message")
                                : localized("vpn_location_update_required_format", version));
    }
}

void VPNLocationModel::reload()
{
    tasks_.start(service().joinOrLoadLocations());
}

void VPNLocationModel::tellAssigned()
{
    // Reached from a click and from the service's event alike, so the gate is asked here for both.
    if (passesNoticeGate(NoticeGroup::vpn))
        alert(localized("vpn_location_assigned_title"), localized("vpn_location_assigned_message"));
}

void VPNLocationModel::alert(const QString &title, const QString &text)
{
    // There is room for one alert: a later one replaces the texts of an earlier one. All three
    // fields are set before changed() so that the view sees them together.
    alertTitle_ = title;
    alertText_ = text;
    showsAlert_ = true;
    Q_EMIT changed();
}
