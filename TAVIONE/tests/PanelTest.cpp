#include "Platform/defaults/Defaults.h"
#include "Platform/testing/TestNotifications.h"
#include "Platform/testing/TestVPN.h"
#include "Platform/texts/Texts.h"
#include "Platform/values/Messages.h"
#include "TAVICore/account/CurrentAccount.h"
#include "TAVICore/api/APIClient.h"
#include "TAVICore/catalogue/VPNEntries.h"
#include "TAVICore/configurations/SubscriptionStore.h"
#include "TAVICore/policy/ClientPolicy.h"
#include "TAVICore/prompts/PushPermissionGate.h"
#include "TAVIONE/connection/config/StoredConfig.h"
#include "TAVIONE/connection/location/VPNLocationService.h"
#include "TAVIONE/connection/restricted/RestrictedNetworkDetector.h"
#include "TAVIONE/messages/MacBottomSheetHost.h"
#include "TAVIONE/popover/ConnectToggle.h"
#include "TAVIONE/popover/ConnectionModel.h"
#include "TAVIONE/popover/PopoverIPViewModel.h"
#include "TAVIONE/popover/PopoverSheetsModel.h"
#include "TAVIONE/popover/RegionChangedModel.h"
#include "TAVIONE/shell/MacWindowManager.h"
#include "TAVIONE/tests/ConnectionTest.h"
#include "TAVIUIKit/messages/MacFeedbackCenter.h"
#include "TAVIUIKit/testing/Hands.h"

#include <QGuiApplication>

namespace {

using Kind = PopoverSheetsModel::Kind;
using Look = ConnectionModel::Look;

class PanelTest : public ConnectionTest {
protected:
    PanelTest()
    {
        for (const auto *key : {"hasGivenDataConsent", "hasShownAppleSignInGate", "hasCompletedMacInitSetup"})
            Defaults::standard().set(key, true);
        CurrentAccount::shared().publish();
    }

    void toggle()
    {
        vpn();
        ConnectionModel::toggle();
    }
    bool pressEnds()
    {
        return passUntil([] { return !ConnectToggle::shared().isConnectRunning; });
    }
    static QString card()
    {
        const auto *message = MacFeedbackCenter::shared().current();
        return message ? message->title : QString();
    }

    MacWindowManager &windows = MacWindowManager::shared();
};

} // namespace

TEST_F(PanelTest, APressShowsAtOnceAndCountsAsOneAttempt)
{
    toggle();
    const ConnectionModel model;
    EXPECT_EQ(model.look(), Look::Busy);
    ASSERT_TRUE(passUntil([&] { return model.look() == Look::On; }));
    EXPECT_EQ(world.vpn.starts.size(), 1);
    EXPECT_EQ(events("connect_series").size(), 1);

    // A double click.
    toggle();
    ASSERT_TRUE(passUntilShown(VPNStatus::disconnected, 0.25s));
    toggle();
    pass(5s);
    EXPECT_EQ(model.statusText(), localized("tap_to_connect"));
}

TEST_F(PanelTest, ASecondPressCancelsAndTheLateEndChangesNothing)
{
    world.vpn.permission.reset();
    toggle();
    ASSERT_TRUE(passUntil([&] { return world.vpn.questions == 1; }));
    toggle();
    const ConnectionModel model;
    EXPECT_EQ(model.look(), Look::Off);
    world.vpn.answer(true);
    pass(5s);
    EXPECT_TRUE(world.vpn.starts.isEmpty());

    world.vpn.holdsStarts = true;
    toggle();
    ASSERT_TRUE(passUntil([&] { return world.vpn.starts.size() == 1; }));
    toggle();
    pass(90s, 1s);
    EXPECT_EQ(model.look(), Look::Off);
    EXPECT_EQ(world.vpn.starts.size(), 1);
    EXPECT_EQ(card(), "");
}

TEST_F(PanelTest, APressBetweenTwoAttemptsEndsThem)
{
    ASSERT_TRUE(connect());
    vpn().disconnect(true);
    pass(6s);
    world.vpn.holdsStarts = true;
    toggle();
    ASSERT_TRUE(pressEnds());
    ASSERT_TRUE(passUntil([&] { return vpn().status->isDown() && shown() == VPNStatus::connecting; }));
    const auto starts = world.vpn.starts.size();
    toggle();
    pass(60s, 1s);
    EXPECT_EQ(shown(), VPNStatus::disconnected);
    EXPECT_EQ(world.vpn.starts.size(), starts);
}

TEST_F(PanelTest, WithoutATunnelThePickIsShownAndNotTheLastPlace)
{
    ASSERT_TRUE(connect());
    auto &locations = VPNLocationService::shared();
    outcome(locations.joinOrLoadLocations());
    locations.recordSelection("de-fra");
    const ConnectionModel model;
    EXPECT_EQ(model.locationName(), "Amsterdam, Netherlands");
    toggle();
    EXPECT_EQ(model.locationName(), "Frankfurt, Germany");
    vpn().connectGaveUp = true;
    EXPECT_EQ(model.locationName(), "Frankfurt, Germany");
    locations.dropExplicitSelection();
    EXPECT_EQ(model.locationName(), localized("vpn_location_select"));
}

TEST_F(PanelTest, ARefusedPermissionIsAskedForOnceAndExplained)
{
    world.vpn.permission = false;
    toggle();
    pass(90s, 1s);
    EXPECT_EQ(world.vpn.questions, 1);
    EXPECT_EQ(card(), localized("vpn_permission_required_title"));
    vpn().deviceLimitBlock = DeviceLimitBlock{3, 4};
    EXPECT_EQ(ConnectionModel().errorAction(), localized("vpn_permission_grant_button"));
}

TEST_F(PanelTest, AFailureThatIsRetriedRaisesNoCard)
{
    world.vpn.failingCalls.insert("start", VPNError(VPNError::connectionFailed, "No"));
    toggle();
    ASSERT_TRUE(passUntil([&] { return vpn().showConnectFailedSheet.get(); }));
    EXPECT_EQ(card(), "");
    EXPECT_EQ(ConnectionModel().statusText(), localized("vpn_status_no_connection"));
}

TEST_F(PanelTest, WithoutTheServiceNothingKeepsSpinning)
{
    world.vpn.failingCalls.insert("activate", VPNError(VPNError::serviceUnavailable, "Gone"));
    toggle();
    ASSERT_TRUE(pressEnds());
    const ConnectionModel model;
    EXPECT_EQ(card(), localized("sysext_required_title"));
    EXPECT_EQ(model.look(), Look::Off);
    EXPECT_TRUE(model.lacksExtension());
}

TEST_F(PanelTest, TheChosenSourceIsTakenWhileItIsThere)
{
    auto &store = SubscriptionStore::shared();
    const auto imported = store.addSubscription("https://localhost/other", "Other", false, false);
    EXPECT_EQ(selectedProfileURL(), std::nullopt);
    Defaults::standard().set("selectedProfileId", imported.id);
    EXPECT_EQ(selectedProfileURL(), imported.url);
    store.removeSubscription(imported.id);
    EXPECT_EQ(selectedProfileURL(), std::nullopt);
}

TEST_F(PanelTest, AnAddressIsShownOnlyForTheWayOutThatWasAskedAbout)
{
    vpn();
    PopoverIPViewModel model;
    // So it is before the profiles are loaded: a tunnel may be up without our knowing.
    APIClient::shared().isVPNActiveProvider = [] { return true; };
    model.setShown(true);
    pass(3s);
    EXPECT_EQ(model.realIP(), "");
    APIClient::shared().isVPNActiveProvider = [] { return false; };
    model.setShown(false);

    service.troubles = {{.path = "/ip-info", .delay = 4}};
    model.setShown(true);
    drain();
    vpn().setStatus(VPNStatus::connected);
    ASSERT_TRUE(passUntil([&] { return !model.vpnIP().isEmpty(); }));

    // The next tunnel has another exit.
    vpn().setStatus(VPNStatus::connecting);
    vpn().setStatus(VPNStatus::connected);
    drain();
    EXPECT_EQ(model.vpnIP(), "");
    EXPECT_EQ(model.realIP(), "");

    service.troubles = {{.path = "/ip-info", .status = 502}};
    pass(5s);
    service.troubles.clear();
    EXPECT_TRUE(passUntil([&] { return !model.vpnIP().isEmpty(); }, 10s));

    vpn().disconnect(true);
    EXPECT_TRUE(passUntil([&] { return !model.realIP().isEmpty(); }));
    EXPECT_EQ(model.vpnIP(), "");
}

TEST_F(PanelTest, SheetsComeOneAtATime)
{
    auto &network = RestrictedNetworkDetector::shared();
    PushPermissionGate::shared().shouldShowReminder = true;
    network.noInternetDetected = true;
    network.restrictedDetected = true;
    vpn().showConnectFailedSheet = true;
    vpn().showPersonalConfigSheet = true;
    vpn().deviceLimitBlock = DeviceLimitBlock{3, 4};
    PopoverSheetsModel model;
    drain();
    EXPECT_EQ(model.current(), Kind::None);
    model.setProperty("shown", true);

    vpn().deviceLimitBlock = DeviceLimitBlock{3, 5};
    model.dismiss(Kind::DeviceLimit);
    drain();
    EXPECT_EQ(model.property("deviceLimitText").toString(), localizedCount("device_limit_body_format", 5, 3));
    model.noteRemovedDevice();
    EXPECT_EQ(model.deviceLimitText(), localizedCount("device_limit_body_format", 4, 3));
    model.noteRemovedDevice();
    EXPECT_EQ(model.deviceLimitText(), localizedCount("device_limit_body_freed", 3, 3));
    for (const auto kind :
         {Kind::DeviceLimit, Kind::PersonalConfig, Kind::Connection, Kind::NoInternet, Kind::Reminder}) {
        EXPECT_EQ(model.current(), kind);
        model.dismiss(kind);
    }
    EXPECT_EQ(model.current(), Kind::None);

    ClientPolicy::absorb({{"showVpnNotices", 0.49}});
    vpn().showConnectFailedSheet = true;
    vpn().deviceLimitBlock = DeviceLimitBlock{3, 4};
    drain();
    EXPECT_EQ(model.current(), Kind::None);
    EXPECT_FALSE(vpn().showConnectFailedSheet);
    EXPECT_TRUE(logged("problem sheet suppressed by policy: vpn"));
}

TEST_F(PanelTest, ASheetStandsBesideThePanelAndTheServicesScreenWaitsForIt)
{
    vpn().showPersonalConfigSheet = true;
    MacBottomSheetHost::shared().present(LifecyclePresentation{.id = "tour"});
    Hands panel(windows.panel());
    ASSERT_TRUE(waitUntil(QGuiApplication::modalWindow));
    EXPECT_TRUE(waitUntil([&] { return !panel.sees(localized("close")); }));

    Hands(static_cast<QQuickWindow &>(*QGuiApplication::modalWindow()))
        .click(localized("problem_personal_config_retry"));
    EXPECT_TRUE(passUntilShown(VPNStatus::connected));
    EXPECT_TRUE(panel.waitFor(localized("close")));
    EXPECT_TRUE(windows.panel().isVisible());
}

TEST_F(PanelTest, TheReminderOfNotificationsStaysUntilItIsAnswered)
{
    vpn();
    TestNotifications::shared().status = NotificationPermission::denied;
    const Hands panel(windows.panel());
    ASSERT_TRUE(passUntil(QGuiApplication::modalWindow));
    Hands reminder(static_cast<QQuickWindow &>(*QGuiApplication::modalWindow()));
    reminder.press(Qt::Key_Escape);
    EXPECT_FALSE(QGuiApplication::modalWindow()->close());
    drain();
    ASSERT_TRUE(PushPermissionGate::shared().shouldShowReminder);

    reminder.click(localized("push_reminder.open_settings"));
    EXPECT_EQ(TestNotifications::shared().settingsOpened, 1);
    EXPECT_TRUE(waitUntil([] { return !QGuiApplication::modalWindow(); }));
}

TEST_F(PanelTest, AHiddenPanelAsksForNothing)
{
    vpn();
    const Hands hands(windows.panel());
    ASSERT_TRUE(passUntil([&] { return service.asked("/vpn/locations") > 0; }));
    windows.closePanel();
    pass(10s);
    const int asked = service.asked("/vpn/locations") + service.asked("/ip-info");
    pass(1h, 1min);
    EXPECT_EQ(service.asked("/vpn/locations") + service.asked("/ip-info"), asked);
}

TEST_F(PanelTest, WithoutATokenItSignsInSilentlyOrGivesWay)
{
    vpn();
    CurrentAccount::shared().expire();
    Hands hands(windows.panel());
    EXPECT_TRUE(hands.waitFor(localized("tap_to_connect")));

    Defaults::standard().set("tavi.signedOutDeliberately", true);
    CurrentAccount::shared().expire();
    EXPECT_TRUE(passUntil([&] { return windows.window(MacWindowManager::Auth) && !windows.panel().isVisible(); }));
}

TEST_F(PanelTest, EachNewRegionIsToldForThreeSeconds)
{
    const RegionChangedModel model;
    post(RegionChanged{"FI", "DE"});
    pass(2s);
    post(RegionChanged{"se", "FI"});
    pass(2.5s);
    EXPECT_EQ(model.property("title").toString(), localized("region_changed_title", "Sweden"));
    EXPECT_EQ(model.property("country").toString(), "SE");
    pass(0.5s);
    EXPECT_EQ(model.property("country").toString(), "");
}
