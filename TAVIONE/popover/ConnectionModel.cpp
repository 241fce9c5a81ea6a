/*
 * Works out what the view shows of the connection anew at each read, from VPNManager,
 * ConnectToggle and the location services. The model itself stores only whether it is shown and
 * its observations. A change in an observed source leads to refresh, which emits the one signal
 * shared by all properties, so the view reads them all again. Message, detail, button label and
 * action of an error come from the same errorBlock and therefore fit together.
 */
#include "TAVIONE/popover/ConnectionModel.h"

#include "Platform/texts/Texts.h"
#include "TAVICore/language/Formatting.h"
#include "TAVIONE/connection/VPNConnectionClock.h"
#include "TAVIONE/connection/VPNManager.h"
#include "TAVIONE/connection/location/LocationSwitchCoordinator.h"
#include "TAVIONE/connection/location/VPNLocationService.h"
#include "TAVIONE/locations/LocationRow.h"
#include "TAVIONE/popover/ConnectToggle.h"
#include "TAVIONE/shell/MacWindowManager.h"
#include "TAVIONE/shell/SystemExtensionManager.h"

namespace {

// Message and action are text keys, localized only when read, so a change of language reaches
// them. The action is a plain function pointer, so its lambdas can't capture anything.
struct ErrorBlock {
    const char *message;
    const char *action;
    void (*perform)();
    /// Whether the message leaves open what went wrong.
    bool isVague = false;
};

// The first matching cause wins. If the permission is missing and a device limit is set too, the
// permission is named and the button opens the gate; only when neither holds does the vague block
// with a plain retry remain.
std::optional<ErrorBlock> errorBlock()
{
    const auto &vpn = VPNManager::shared();
    if (ConnectToggle::shared().status() != VPNStatus::error)
        return {};
    if (vpn.permissionDenied || vpn.requiresVPNPermission) {
        return ErrorBlock{textKey("vpn_permission_required_title"), textKey("vpn_permission_grant_button"),
                          [] { MacWindowManager::shared().showGateWindow(); }};
    }
    if (vpn.deviceLimitBlock.get()) {
        return ErrorBlock{textKey("device_limit_reached"), textKey("device_limit_retry"),
                          [] { ConnectToggle::shared().connectAgain(); }};
    }
    return ErrorBlock{textKey("vpn_error_occurred"), textKey("retry"), ConnectionModel::toggle, true};
}

/// Whether there is a tunnel, and the person is told so.
bool isUp()
{
    const auto &vpn = VPNManager::shared();
    // Both must say connected: if the manager has a tunnel but displays another status, time and
    // place stay empty.
    return vpn.status.get() == VPNStatus::connected && vpn.displayStatus() == VPNStatus::connected;
}

} // namespace

ConnectionModel::ConnectionModel()
{
    // Makes one observation for each value, whatever its type, and keeps it as long as the model
    // lives. The new value is ignored, because refresh has the view read everything again.
    const auto follow = [this](const auto &...values) {
        (observations_.push_back(values.observe([this](const auto &) { refresh(); })), ...);
    };
    const auto &vpn = VPNManager::shared();
    follow(vpn.status, vpn.effectiveStatus, vpn.connectGaveUp, vpn.permissionDenied, vpn.requiresVPNPermission,
           vpn.deviceLimitBlock, ConnectToggle::shared().isConnectRunning, VPNConnectionClock::shared().duration,
           SystemExtensionManager::shared().isInstalled, VPNLocationService::shared().selectedGroup(),
           Texts::shared().language);
    // These two announce changes by Qt signals instead of published values; Qt drops the
    // connections when the model is destroyed.
    connect(&VPNLocationService::shared(), &VPNLocationService::changed, this, &ConnectionModel::refresh);
    connect(&LocationSwitchCoordinator::shared(), &LocationSwitchCoordinator::changed, this, &ConnectionModel::refresh);
}

void ConnectionModel::setShown(bool shown)
{
    isShown_ = shown;
    // Changes while hidden were not signalled, so showing signals once to catch up. On hiding,
    // refresh stays silent.
    refresh();
}

void ConnectionModel::refresh()
{
    if (isShown_)
        Q_EMIT changed();
}

ConnectionModel::Look ConnectionModel::look() const
{
    const auto status = ConnectToggle::shared().displayStatus();
    if (status == VPNStatus::connected)
        return Look::On;
    if (status == VPNStatus::error)
        return Look::Failed;
    // Connecting and disconnecting are what is left for Busy.
    return status == VPNStatus::disconnected ? Look::Off : Look::Busy;
}

bool ConnectionModel::isOnRelay() const
{
    return look() == Look::On && VPNManager::shared().isOnRelay();
}

// A location switch outranks every look. Off and Failed share the last line, so after an error the
// text still invites a tap, unless the manager gave up connecting.
QString ConnectionModel::statusText() const
{
    if (LocationSwitchCoordinator::shared().isSwitching())
        return locationSwitchText();
    if (look() == Look::On)
        return localized("tap_to_disconnect");
    if (look() == Look::Busy)
        return statusTitle();
    return VPNManager::shared().connectGaveUp ? localized("vpn_status_no_connection") : localized("tap_to_connect");
}

QString ConnectionModel::statusTitle() const
{
    // There is no default case, so the compiler can warn when a state is added. Every case must
    // return, since the end is marked unreachable.
    switch (ConnectToggle::shared().displayStatus().state) {
    case VPNStatus::disconnected:
        return VPNManager::shared().connectGaveUp ? localized("vpn_status_no_connection")
                                                  : localized("status_vpn_disconnected");
    case VPNStatus::connecting:
        return localized("vpn_status_connecting");
    case VPNStatus::connected:
        return localized("status_vpn_connected");
    case VPNStatus::disconnecting:
        return localized("connection_disconnecting");
    case VPNStatus::error:
        return localized("vpn_error_occurred");
    }
    Q_UNREACHABLE();
}

QString ConnectionModel::time() const
{
    return isUp() ? formatDuration(VPNConnectionClock::shared().duration->count()) : QString();
}

// Empty without a tunnel or on the service channel. Otherwise the label of the connected location
// comes first, and the displayed location stands in only when there is none.
QString ConnectionModel::connectedLocationLabel() const
{
    if (!isUp() || VPNManager::shared().isOnServiceChannel())
        return {};
    const auto &locations = VPNLocationService::shared();
    if (const auto label = locations.connectedLocationLabel())
        return flagOrGlobe(label->flag) + ' ' + label->name;
    return locations.displayedLocation() ? locationFlag() + ' ' + locationName() : QString();
}

QString ConnectionModel::locationFlag() const
{
    // Without a displayed location, the flag of a default VPNLocation is passed on, so flagOrGlobe
    // still decides what to show.
    return flagOrGlobe(VPNLocationService::shared().displayedLocation().value_or(VPNLocation()).flag);
}

QString ConnectionModel::locationName() const
{
    const auto location = VPNLocationService::shared().displayedLocation();
    return location ? location->displayName() : localized("vpn_location_select");
}

bool ConnectionModel::isPermissionDenied() const
{
    return VPNManager::shared().permissionDenied;
}

bool ConnectionModel::lacksExtension() const
{
    return !SystemExtensionManager::shared().isInstalled;
}

QString ConnectionModel::errorMessage() const
{
    const auto block = errorBlock();
    return block ? localized(block->message) : QString();
}

QString ConnectionModel::errorDetail() const
{
    const auto block = errorBlock();
    const auto reason = VPNManager::shared().status->message;
    // Shown only for the vague block, since the others already name their cause. A status message
    // "no route" would appear here, while connectFailed gives an empty detail because it is a
    // marker, not a reason for the person.
    return block && block->isVague && reason != ConnectToggle::connectFailed ? reason : QString();
}

QString ConnectionModel::errorAction() const
{
    const auto block = errorBlock();
    return block ? localized(block->action) : QString();
}

void ConnectionModel::toggle()
{
    ConnectToggle::shared().toggleConnection();
}

void ConnectionModel::chooseLocation()
{
    MacWindowManager::shared().showServerPickerWindow();
}

void ConnectionModel::mendError()
{
    // The cause is worked out again at the click, so the action fits the present state, and
    // nothing happens if the error has passed meanwhile.
    if (const auto block = errorBlock())
        block->perform();
}
