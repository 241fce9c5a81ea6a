/*
 * Shows the menu panel, and for some states the main window, in the situations a signed-in person
 * can meet. The fixture's constructor builds the ordinary state, with user, installed extension,
 * locations and a selection; each test then changes only what its picture is about. Most changes
 * are made directly on shared objects such as the VPNManager, so no real connection is needed.
 * Notices go another way: they are posted as messages, and whatever receives them has to exist by
 * then.
 */
#include "Gallery/SignedIn.h"
#include "Platform/defaults/Defaults.h"
#include "Platform/texts/Texts.h"
#include "Platform/values/Messages.h"
#include "TAVICore/account/AccountCaches.h"
#include "TAVICore/account/CurrentAccount.h"
#include "TAVICore/account/Devices.h"
#include "TAVICore/catalogue/VPNEntries.h"
#include "TAVICore/credentials/KeychainHelper.h"
#include "TAVIONE/connection/VPNConnectionClock.h"
#include "TAVIONE/connection/VPNManager.h"
#include "TAVIONE/connection/entries/TunnelElsewhere.h"
#include "TAVIONE/connection/location/VPNLocationService.h"
#include "TAVIONE/connection/recovery/TunnelRecovery.h"
#include "TAVIONE/launch/Launch.h"
#include "TAVIONE/popover/ConnectionModel.h"
#include "TAVIONE/shell/SystemExtensionManager.h"
#include "TAVIUIKit/messages/MacFeedbackCenter.h"

#include <QGuiApplication>

namespace {

class Panel : public SignedIn {
protected:
    // The order matters: user info is saved before publish() announces it, and the locations are
    // loaded before one is selected. The extension counts as installed, or its message would show
    // up in pictures about other things, as the last step of Errors wants it to.
    Panel()
    {
        KeychainHelper::shared().saveUserInfo(1, "robin@example.org", {});
        CurrentAccount::shared().publish();
        SystemExtensionManager::shared().isInstalled = true;
        await(VPNLocationService::shared().loadLocations());
        VPNLocationService::shared().recordSelection("nl-ams");
    }

    static VPNManager &vpn() { return VPNManager::shared(); }
    static QQuickWindow &panel() { return MacWindowManager::shared().panel(); }
    static QQuickWindow &window() { return MacWindowManager::shared().show(MacWindowManager::Main); }
    static void lookAtBoth()
    {
        look(panel());
        // The panel is put away before the main window opens, so the two are not on show together.
        panel().hide();
        look(window(), "Window");
    }
    static void connect()
    {
        // The address is stored before the status changes, so the connected panel finds it without
        // a lookup.
        Defaults::standard().set("cachedRealIP",
                                 QByteArray(R"({"query": "203.0.113.24", "city": "Lisbon", "countryCode": "PT"})"));
        vpn().setStatus(VPNStatus::connected);
        // Set after the status, so that connecting cannot replace it. 754 seconds are 12 minutes
        // and 34 seconds, which gives a steady picture.
        VPNConnectionClock::shared().duration = 754s;
    }
};

} // namespace

TEST_F(Panel, Off)
{
    lookAtBoth();
}

TEST_F(Panel, SigningIn)
{
    Defaults::standard().set("hasShownAppleSignInGate", true);
    // Undoes the sign-in from the constructor. The silent service then keeps the new attempt from
    // finishing.
    KeychainHelper::shared().deleteUserInfo();
    CurrentAccount::shared().expire();
    service.troubles = {{.silent = true}};
    look(panel());
}

TEST_F(Panel, Connecting)
{
    vpn().setStatus(VPNStatus::connecting);
    look(panel());
}

TEST_F(Panel, Connected)
{
    connect();
    lookAtBoth();
}

TEST_F(Panel, OnARelay)
{
    look(Page("StatusCard",
              {{"text", localized("tap_to_disconnect")}, {"look", int(ConnectionModel::Look::On)}, {"isOnRelay", true}},
              {288, 104}));
}

TEST_F(Panel, LongAndRightToLeft)
{
    // Saves a long name in place of the email and publishes again, since the constructor has
    // already announced the old values.
    KeychainHelper::shared().saveUserInfo(1, {}, "Maximiliane Freifrau von Hohenzollern-Sigmaringen");
    CurrentAccount::shared().publish();
    service.catalogue.locations[0].city = "Rechenzentrum Amsterdam-Südost";
    service.catalogue.locations[0].country = "Königreich der Niederlande";
    connect();
    speak("de");
    look(panel(), "Long");
    speak("ar");
    look(panel());
}

TEST_F(Panel, NoNetwork)
{
    world.network.path = NetworkPath();
    service.troubles = {{.status = 503}};
    vpn().connectGaveUp = true;
    look(panel());
}

TEST_F(Panel, Errors)
{
    // Lets work left over from the constructor finish first, so that it cannot overwrite the
    // states set below.
    settle();
    vpn().requiresVPNPermission = false;
    vpn().setStatus({VPNStatus::error, localized("connect_reason_no_engine")});
    look(panel(), "Other");
    // Causes add up from here: the error status stays, the refused permission joins it, and last
    // the missing extension.
    vpn().permissionDenied = true;
    look(panel(), "Permission");
    SystemExtensionManager::shared().isInstalled = false;
    look(panel(), "All");
}

TEST_F(Panel, DeviceLimit)
{
    // Counts back from the test clock, so the ages stay the same on any day: ago(3) lies 10,800
    // seconds back and ago(900) 37.5 days.
    const auto ago = [this](int hours) { return world.clock.date().addSecs(-3600 * hours).toString(Qt::ISODate); };
    // The same id as the first cached row, which makes "Study" the current device.
    CurrentDeviceRow::save(1);
    UserDevicesCache::save({{"1", "Study", "macos", ago(0)},
                            {"2", "Robin’s phone", "android", ago(3)},
                            {"3", "Kitchen tablet", "ipad", ago(900)}});
    // Only the device requests stay unanswered, so the list comes from the cache and the removal
    // remains in progress.
    service.troubles = {{.path = "/user/devices", .silent = true}};
    vpn().deviceLimitBlock = DeviceLimitBlock{2, 3};
    vpn().setStatus(VPNStatus::error);
    look(window(), "Window");
    Hands(window()).click(localized("a11y_remove_device"));
    look(window(), "Removing");

    // Replaces the silence with a refusal before the panel is opened, which this time leads to a
    // modal window.
    service.troubles = {{.path = "/user/devices", .status = 400}};
    MacWindowManager::shared().togglePanel({});
    ASSERT_TRUE(waitUntil(QGuiApplication::modalWindow));
    // The cast is unchecked and requires the modal window to be a QQuickWindow. The wait above
    // makes sure that there is one.
    look(static_cast<QQuickWindow &>(*QGuiApplication::modalWindow()));
}

TEST_F(Panel, Problems)
{
    vpn().showConnectFailedSheet = true;
    look(window(), "Connection");
    vpn().showPersonalConfigSheet = true;
    look(window(), "PersonalConfig");
}

TEST_F(Panel, Notices)
{
    // Not used by name, but it must exist before the messages are posted and live until the last
    // picture.
    const Launch application;
    post(ConnectionLost{});
    look(panel(), "Lost");
    // Clears the first notice, so the second does not have to wait behind it.
    MacFeedbackCenter::shared().dismissCurrent();
    post(ChoiceMissed{localized("vpn_notice_choice_closed_body", "New York", "Amsterdam")});
    look(panel(), "Closed");
}

TEST_F(Panel, RegionChanged)
{
    // Called only to create the panel before the message is posted, so that it is there to react.
    panel();
    post(RegionChanged{"FI", "DE"});
    look(panel());
}
