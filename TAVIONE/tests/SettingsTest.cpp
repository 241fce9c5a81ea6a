/*
 * Checks the settings at two levels: models such as GeneralSettingsModel and MaintenanceModel are
 * called directly where stored state matters, and the window is worked by keyboard through Hands
 * where rows, labels and dialogs matter. Both act on shared objects, among them the subscription
 * store, the login item and the running repair, as well as on the simulated world. Steps within a
 * test therefore build on what earlier ones left behind, and reordering them changes what is
 * tested. Work that ends later is given time with settle, drain, pass or a wait on a condition
 * before its result is read.
 */
#include "Platform/defaults/Defaults.h"
#include "Platform/desktop/LoginItem.h"
#include "Platform/files/Files.h"
#include "Platform/testing/TestNotifications.h"
#include "Platform/testing/TestVPN.h"
#include "Platform/texts/Texts.h"
#include "TAVICore/brand/AppGroup.h"
#include "TAVICore/configurations/SubscriptionStore.h"
#include "TAVICore/tunnel/DesiredState.h"
#include "TAVIONE/settings/GeneralSettingsModel.h"
#include "TAVIONE/settings/MacSettingsModel.h"
#include "TAVIONE/settings/Maintenance.h"
#include "TAVIONE/settings/MaintenanceModel.h"
#include "TAVIONE/shell/MacWindowManager.h"
#include "TAVIONE/tests/ConnectionTest.h"
#include "TAVIUIKit/testing/Hands.h"

namespace {

class SettingsTest : public ConnectionTest {
protected:
    SettingsTest() { vpn(); }

    static DesktopWindow &open() { return MacWindowManager::shared().show(MacWindowManager::Settings); }
    static void choose(Hands &hands, const char *key)
    {
        hands.tabTo(localized(key));
        hands.press(Qt::Key_Return);
    }
    // Joins the reported screens in the order of their events, so one string comparison checks
    // both which screens were counted and in what order.
    QString screens() const
    {
        QStringList names;
        for (const auto &event : events("screen_view"))
            names << event.context["screen"].toString();
        return names.join(' ');
    }
    // Runs one server update to its end and returns the message shown. The meanwhile callback is
    // called after the update has started and before its end is awaited, which lets a test change
    // the store under a running update.
    QString update(MaintenanceModel &screen, const std::function<void()> &meanwhile = [] {})
    {
        screen.updateServers();
        settle();
        meanwhile();
        EXPECT_TRUE(passUntil([&] { return !screen.isUpdatingServers(); }));
        return screen.property("serverUpdateMessage").toString();
    }
};

} // namespace

TEST_F(SettingsTest, OpenOnTheTabThatWasAskedForOnce)
{
    auto &windows = MacWindowManager::shared();
    // Every call shows the window again, so after a close it also reopens it. That is how the test
    // sees that an earlier request for a tab is not remembered.
    const auto shownTab = [] { return Hands(open()).item("tabs")->property("value").toString(); };
    windows.openSettings("about");
    EXPECT_EQ(shownTab(), "about");
    windows.openSettings("profiles");
    settle();
    EXPECT_EQ(shownTab(), "profiles");
    windows.close(MacWindowManager::Settings);
    EXPECT_EQ(shownTab(), "general");
    windows.openSettings("account");
    // An unknown name leads to the general tab instead of leaving "account" in place.
    windows.openSettings("no such tab");
    settle();
    EXPECT_EQ(shownTab(), "general");
    // "profiles" is reported as "configs". The general tab appears twice, once for the reopened
    // window and once for the unknown name.
    EXPECT_EQ(screens(), "settings_about configs settings_general account settings_general");
}

TEST_F(SettingsTest, AutoConnectGoesWithTheStartAtLoginAndLeavesAConnectionAlone)
{
    GeneralSettingsModel screen;
    EXPECT_FALSE(screen.canChangeAutoConnect());
    screen.setStartAtLogin(true);
    EXPECT_TRUE(LoginItem::shared().isEnabled());

    ASSERT_TRUE(connect());
    // Switching auto-connect on and off during a connection must touch neither the wish to be
    // connected nor the tunnel.
    screen.setAutoConnect(true);
    screen.setAutoConnect(false);
    pass(1s);
    EXPECT_EQ(DesiredState::get(), true);
    EXPECT_EQ(status(), VPNStatus::connected);

    vpn().disconnect(true);
    ASSERT_TRUE(passUntil([&] { return status() == VPNStatus::disconnected; }));
    // Now the VPN is off but a wish to connect is still stored. Turning off the start at login has
    // to clear that wish along with auto-connect.
    DesiredState::set(true, "widget");
    screen.setAutoConnect(true);
    screen.setStartAtLogin(false);
    EXPECT_FALSE(LoginItem::shared().isEnabled());
    EXPECT_FALSE(screen.autoConnect());
    EXPECT_EQ(DesiredState::get(), false);

    // An earlier run may have left this.
    Defaults::standard().set("autoConnect", true);
    // Start at login is off here, yet the switch stays usable because the stored value is on;
    // otherwise it could not be turned off.
    EXPECT_TRUE(screen.canChangeAutoConnect());
}

TEST_F(SettingsTest, TheLoginSwitchShowsWhatTheSystemHas)
{
    // Puts a plain file where the folder of the login item belongs, so the item cannot be written.
    // The switch must then show off, although it was just set to on.
    ASSERT_TRUE(Files::replace(QFileInfo(LoginItem::shared().path()).path(), "a file in the folder's place"));
    GeneralSettingsModel screen;
    screen.setStartAtLogin(true);
    EXPECT_FALSE(screen.startAtLogin());
}

TEST_F(SettingsTest, TheVPNRowAsksOnceAndIsNoButtonAfterwards)
{
    TestNotifications::shared().status = NotificationPermission::notDetermined;
    world.vpn.permission.reset();
    Hands hands(open());
    ASSERT_TRUE(hands.waitFor(localized("settings_vpn_permission_not_granted")));
    EXPECT_TRUE(hands.sees(localized("settings_notification_unavailable")));
    choose(hands, "settings_vpn_permission");
    // A second press while the question is still unanswered must not ask again, hence the count of
    // 1.
    hands.press(Qt::Key_Return);
    pass(1s);
    EXPECT_EQ(world.vpn.questions, 1);

    world.vpn.answer(true);
    EXPECT_TRUE(hands.waitFor(localized("settings_vpn_permission_granted")));
    // Once granted, the row must drop out of the Tab order and not merely change its label.
    EXPECT_FALSE(hands.tabRound().contains(localized("settings_vpn_permission")));
}

TEST_F(SettingsTest, TheNotificationsRowAsksAnewOrLeadsToTheDesktopsSwitch)
{
    auto &notifications = TestNotifications::shared();
    notifications.status = NotificationPermission::notDetermined;
    Hands hands(open());
    ASSERT_TRUE(hands.waitFor(localized("settings_notification_unavailable")));
    choose(hands, "settings_notification_permission");
    drain();
    ASSERT_EQ(events("push_permission").size(), 1);
    EXPECT_EQ(events("push_permission").first().state, "settings");
    EXPECT_EQ(notifications.settingsOpened, 0);

    // The status changes behind the window's back, and the focus is still on the row from
    // choose(), so Return presses it again. Of this press and the next, just one may open the
    // desktop's settings.
    notifications.status = NotificationPermission::denied;
    hands.press(Qt::Key_Return);
    EXPECT_TRUE(hands.waitFor(localized("settings_notification_denied")));
    notifications.status = NotificationPermission::authorized;
    hands.press(Qt::Key_Return);
    EXPECT_TRUE(waitUntil([&] { return !hands.sees(localized("settings_notification_denied")); }));
    EXPECT_EQ(notifications.settingsOpened, 1);

    // The permission changes while the app is inactive, so the label can follow only if the status
    // is read anew when the app becomes active.
    const auto comeBackWith = [&](NotificationPermission permission) {
        world.desktop.isActive = false;
        notifications.status = permission;
        world.desktop.isActive = true;
    };
    comeBackWith(NotificationPermission::denied);
    EXPECT_TRUE(hands.waitFor(localized("settings_notification_denied")));
    comeBackWith(NotificationPermission::authorized);
    EXPECT_TRUE(waitUntil([&] { return !hands.sees(localized("settings_notification_denied")); }));
}

TEST_F(SettingsTest, AnUpdateChangesOnlyWhatItHasFetched)
{
    MaintenanceModel screen;
    // Nothing has been fetched from the server yet, so the update has to report failure.
    EXPECT_EQ(update(screen), localized("update_failed"));

    auto &store = SubscriptionStore::shared();
    await(store.refreshSubscriptionFromServer());
    // A copy, which the callback below edits and writes back. The list the server sent is kept in
    // served, and the store gets "old" so that the update has something to replace.
    auto own = store.getProtectedSubscription().value();
    const auto served = own.configStrings;
    store.storeConfigs(own, {"old"});
    EXPECT_EQ(update(screen,
                     [&] {
                         // Renames the subscription while its fetch is under way. The update must
                         // bring in the served configurations without writing back the name it
                         // started with.
                         own.name = "Renamed";
                         own.configStrings = {"old"};
                         store.updateSubscription(own);
                     }),
              "1 configuration updated");
    EXPECT_EQ(store.getProtectedSubscription()->name, "Renamed");
    EXPECT_EQ(store.getProtectedSubscription()->configStrings, served);

    // Answers, but with no configuration.
    store.storeConfigs(store.addSubscription(service.origin() + "/api-hosts.json", "Empty", false, false), {"kept"});
    // One subscription is updated and one fails. An answer without configurations counts as a
    // failure, and the list already stored must not be emptied by it.
    EXPECT_EQ(update(screen), localized("updated_configs_failed", 1, 1));
    EXPECT_EQ(store.subscriptions()->last().configStrings, QStringList{"kept"});
}

TEST_F(SettingsTest, ARepairOutlivesTheWindowButItsResultDoesNot)
{
    auto &maintenance = Maintenance::shared();
    {
        // The model is destroyed at the end of this block with the repair still running. A new
        // model must report it as running, because that state lives in the shared Maintenance.
        MaintenanceModel closed;
        closed.runRepair();
    }
    EXPECT_TRUE(MaintenanceModel().isRepairing());
    ASSERT_TRUE(passUntil([&] { return !maintenance.isRepairing; }));

    Hands hands(open());
    EXPECT_FALSE(hands.sees(localized("settings_repair_success")));
    choose(hands, "settings_repair_connection");
    // Escape closes the question before anything has started; only the start button chosen below
    // sets off a repair.
    hands.press(Qt::Key_Escape);
    EXPECT_FALSE(maintenance.isRepairing);
    choose(hands, "settings_repair_connection");
    choose(hands, "settings_repair_start");
    EXPECT_TRUE(passUntil([&] { return hands.sees(localized("settings_repair_success")); }));
    choose(hands, "ok");

    // Posted by hand, so the failure does not depend on how a real repair would end.
    post(Maintenance::RepairEnded{false});
    EXPECT_TRUE(hands.waitFor(localized("settings_repair_failed"))) << "beside a VPN that is on";
    choose(hands, "ok");
    // With the VPN off, the same failure is shown with a different button to close it.
    vpn().disconnect(true);
    pass(1s);
    post(Maintenance::RepairEnded{false});
    choose(hands, "problem_got_it");
    // A value of 0.0 for this policy silences the notice: the same message must no longer raise
    // the problem in a new model.
    AppGroup::defaults().set("policy.showNetworkNotices", 0.0);
    MaintenanceModel silenced;
    post(Maintenance::RepairEnded{false});
    settle();
    EXPECT_FALSE(silenced.property("showRepairProblem").toBool());
}
