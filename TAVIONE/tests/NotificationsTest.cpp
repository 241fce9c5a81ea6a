/*
 * Checks how notifications, permission reports, the permission reminder and the rating prompt
 * behave over time and with malformed or missing answers. Each test sets the desktop's permission
 * or the service's answers, calls the shared objects, and reads back what was stored, sent, logged
 * or queued as an event. Waiting periods are passed by advancing the clock or by moving a single
 * stored date back. Because stored dates and counters carry over from one step to the next, the
 * steps of a test can't be reordered.
 */
#include "Platform/testing/TestNotifications.h"
#include "TAVICore/brand/AppGroup.h"
#include "TAVICore/language/LocalizationManager.h"
#include "TAVICore/notifications/NotificationPermissionReporter.h"
#include "TAVICore/notifications/NotificationSettings.h"
#include "TAVICore/prompts/AppRatingPrompter.h"
#include "TAVICore/prompts/PushPermissionGate.h"
#include "TAVIONE/notifications/HostedManager.h"
#include "TAVIONE/notifications/NotificationManager.h"
#include "TAVIONE/notifications/NotificationPendingRecord.h"
#include "TAVIONE/notifications/VPNEventNotifier.h"
#include "TAVIONE/shell/AppMessages.h"
#include "TAVIONE/tests/NoticesFixture.h"
#include "TAVIUIKit/testing/Scene.h"

using Permission = NotificationPermission;

namespace {

class NotificationsTest : public NoticesFixture {
protected:
    // Gives the titles in the order of the history, newest first. A newly made manager can be
    // passed to see what was really saved.
    static QStringList titles(const NotificationManager &manager = NotificationManager::shared())
    {
        QStringList titles;
        for (const auto &item : manager.notificationHistory.get())
            titles << item.title;
        return titles;
    }
    // Ages one stored date and leaves the clock alone, so that other limits don't run out with it.
    // The key must already hold a date, since value() throws otherwise. A negative span puts the
    // date into the future.
    static void moveBack(const QString &key, Seconds span)
    {
        const auto date = Defaults::standard().get<QDateTime>(key);
        Defaults::standard().set(key, date.value().addSecs(-qint64(span.count())));
    }

    // A reference, so assigning to it changes the permission that the desktop reports from then
    // on.
    Permission &permission = TestNotifications::shared().status;
};

} // namespace

TEST_F(NotificationsTest, ReachTheHistoryWhetherTheDesktopShowsThemOrNot)
{
    VPNEventNotifier::notifyRestrictedNetwork();
    settle();
    permission = Permission::notDetermined;
    VPNEventNotifier::notifyRestrictedNetwork();
    settle();
    ASSERT_EQ(TestNotifications::shared().shown.size(), 1);
    EXPECT_EQ(TestNotifications::shared().shown[0].id, "vpn_network_restricted");
    EXPECT_TRUE(logged("failed to send notification"));
    // Both calls count though one was shown, and a new manager finds them, so they were saved as
    // well.
    EXPECT_EQ(NotificationManager().unreadCount(), 2);
}

TEST_F(NotificationsTest, TheHistoryDropsRepeatsAndKeepsTheNewest)
{
    auto &manager = NotificationManager::shared();
    manager.save({.title = "a", .campaignId = "spring"});
    manager.save({.title = "b"}, "message");
    // At 299 seconds "c" repeats the campaign of "a" and "d" repeats the "message" of "b", so both
    // are dropped. At 300 seconds "e" is kept, which also shows that the dropped repeat didn't
    // start the span anew.
    world.advance(299s);
    manager.save({.title = "c", .campaignId = "spring"});
    manager.save({.title = "d"}, "message");
    world.advance(1s);
    manager.save({.title = "e", .campaignId = "spring"});
    // Its time is 100 seconds ago, after "a" and "b" and before "e". It must be sorted in by that
    // time and not by when it was drained.
    const QList<NotificationPendingRecord> left{{.title = "left", .timestamp = Clock::shared().date().addSecs(-100)}};
    AppGroup::defaults().set("nse_pending_notifications", encode(left));
    manager.drainExtensionNotifications();
    EXPECT_EQ(titles(), QStringList({"e", "left", "b", "a"}));

    // With these 49 there would be 53 entries. The last two, at places 48 and 49, are "0" and "e",
    // so 50 are kept and "left", "b" and "a" have fallen out.
    for (int i = 0; i < 49; ++i)
        manager.save({.title = QString::number(i)});
    EXPECT_EQ(titles(NotificationManager()).mid(48), QStringList({"0", "e"}));
}

TEST(NotificationHistoryTest, WhatArrivesWhileItIsOpenStaysUnreadUntilTheNextShowing)
{
    Scene scene("import TAVIONE\nNotificationHistoryView {}");
    auto &manager = NotificationManager::shared();
    EXPECT_TRUE(scene.sees("No notifications"));
    manager.save({.title = "<b>Maintenance</b>"});
    // The tags must be seen as they were sent, since a title is plain text and not markup.
    EXPECT_TRUE(scene.waitFor("<b>Maintenance</b>"));
    EXPECT_EQ(manager.unreadCount(), 1);
    // Being open doesn't mark a new arrival as read; showing the view again does.
    scene.view().hide();
    scene.view().show();
    EXPECT_TRUE(waitUntil([&] { return manager.unreadCount() == 0; }));
}

TEST_F(NotificationsTest, RecordsForgiveWhatIsMalformed)
{
    const auto payload = PushNotificationPayload::from({{"title", "t"}, {"badge", "3"}, {"category", "vpn"}});
    EXPECT_EQ(payload.title, "t");
    // A number written as text isn't converted, and an unknown category becomes the general one.
    // Neither spoils the title.
    EXPECT_EQ(payload.badge, std::nullopt);
    EXPECT_EQ(payload.notificationCategory(), NotificationCategory::general);

    NotificationSettings{.playSound = false}.save();
    EXPECT_FALSE(NotificationSettings::load().playSound);
    // This record holds one field alone, and what is loaded must equal the default settings.
    Defaults::standard().set("notification_settings", QByteArray(R"({"playSound": false})"));
    EXPECT_EQ(NotificationSettings::load(), NotificationSettings());
}

TEST_F(NotificationsTest, TheServiceHearsOfEachPermissionOnce)
{
    const auto path = "/device/notification-permission";
    answers[path] = {.status = 404};
    await(NotificationPermissionReporter::report());
    answers.clear();
    await(NotificationPermissionReporter::report());
    await(NotificationPermissionReporter::report());
    // The refused report doesn't count as made, so the second call sends again. The third has
    // nothing new to tell, which leaves two requests.
    EXPECT_EQ(sent(path).size(), 2);

    permission = Permission::notDetermined;
    HostedManager::shared().configure();
    post(AppDidBecomeActive{});
    ASSERT_TRUE(waitUntil([&] { return logged("reported: notDetermined granted=false"); }));
    EXPECT_EQ(sent(path).last()["permissionStatus"], "notDetermined");

    // Without a token nothing more goes to the service, so the count stays at three, yet the
    // request for permission still leaves its events in the queue.
    APIClient::shared().clearAuthToken();
    permission = Permission::authorized;
    await(NotificationPermissionReporter::report());
    await(HostedManager::shared().requestNotificationPermission("gate"));
    EXPECT_EQ(sent(path).size(), 3);
    EXPECT_EQ(events("push_"),
              QStringList({"push_token_state apns_failed unsupported", "push_permission changed not_determined",
                           "push_permission gate granted", "push_token_state apns_requested"}));
}

TEST_F(NotificationsTest, ARequestThatNobodyAnswersDecidesNothing)
{
    const auto stored = [] { return Defaults::standard().get<QString>("push_permission_last_reported_v1"); };
    permission = Permission::notDetermined;
    EXPECT_FALSE(await(NotificationManager::requestPermission()));
    // An unanswered request returns false but must not be stored as a refusal, or a later answer
    // would be taken for a change of mind.
    EXPECT_EQ(stored(), std::nullopt);
    permission = Permission::authorized;
    EXPECT_TRUE(await(NotificationManager::requestPermission()));
    EXPECT_EQ(stored(), "granted");
    EXPECT_EQ(events("push_"), QStringList{"push_permission settings denied"});
}

TEST_F(NotificationsTest, TheReminderComesLessOftenOnceItWasPutOff)
{
    auto &gate = PushPermissionGate::shared();
    QStringList told;
    gate.analyticsLogger = [&](const QString &event) { told << event; };
    // Spans add up while no reminder comes, because the stored date keeps its shift. Each reminder
    // that does come is put off at once, which counts as one more time.
    const auto remindsAfter = [&](Seconds span) {
        moveBack("push_reminder.last_shown_at", span);
        await(gate.refresh(PushPermissionGate::coldStart));
        const bool reminds = gate.shouldShowReminder;
        if (reminds)
            gate.userTappedRemindLater();
        return reminds;
    };
    permission = Permission::denied;
    await(gate.refresh(PushPermissionGate::foregroundReturn));
    EXPECT_FALSE(gate.shouldShowReminder);
    await(gate.refresh(PushPermissionGate::coldStart));
    EXPECT_TRUE(gate.shouldShowReminder);
    gate.userTappedRemindLater();
    EXPECT_FALSE(remindsAfter(23h));
    // 23 hours and one more make 24, enough after the first and the second time. After the third
    // it takes 72, so 71 are too few and one more suffices.
    EXPECT_TRUE(remindsAfter(1h));
    EXPECT_TRUE(remindsAfter(24h));
    EXPECT_FALSE(remindsAfter(71h));
    EXPECT_TRUE(remindsAfter(1h));
    // A date of the last reminder that lies in the future must not silence the reminder until the
    // clock gets there.
    EXPECT_TRUE(remindsAfter(-1000h));

    permission = Permission::authorized;
    await(gate.refresh(PushPermissionGate::foregroundReturn));
    // The second return finds the permission granted as before, and must not tell of it again.
    await(gate.refresh(PushPermissionGate::foregroundReturn));
    EXPECT_EQ(told.count("push_permission_granted_after_reminder"), 1);
    EXPECT_FALSE(Defaults::standard().has("push_reminder.dismiss_count"));
}

TEST_F(NotificationsTest, TheRemindersSettingsAreKeptForSixHoursAndForTimesOfNeed)
{
    const auto path = "/config/push-reminder";
    LocalizationManager::shared().setLanguage("de");
    // The service's plain success carries no texts, so the built-in one is used and nothing is
    // kept. That is why the next call asks again.
    EXPECT_TRUE(await(PushPermissionGate::shared().currentBodyText()).contains("VPN"));
    answers[path].body = encode(PushReminderConfig{.texts = {{"vpn", {{"en", "Served"}, {"ar", "Other"}}}}});
    // There is no German text, so the English one is taken and not just another that is there.
    EXPECT_EQ(await(PushPermissionGate::shared().currentBodyText()), "Served");
    answers.clear();
    // Six hours are 21600 seconds. One second short of that the kept settings serve without a
    // request; with the next second the service is asked, and its useless answer leaves the old
    // text in use.
    moveBack("push_reminder.cached_config_at_v1", 21599s);
    await(PushPermissionGate::shared().currentBodyText());
    EXPECT_EQ(sent(path).size(), 2);
    moveBack("push_reminder.cached_config_at_v1", 1s);
    EXPECT_EQ(await(PushPermissionGate::shared().currentBodyText()), "Served");
    EXPECT_EQ(sent(path).size(), 3);
    PushPermissionGate nextRun;
    EXPECT_EQ(await(nextRun.currentBodyText()), "Served");
}

TEST_F(NotificationsTest, ARatingIsAskedForAtAGoodMomentOnly)
{
    auto &prompter = AppRatingPrompter::shared();
    QString told;
    prompter.analyticsLogger = [&](const QString &event) { told = event.sliced(7); };
    // Gives what this one connect told, without the event's first seven characters, and empties
    // it. A connect that tells nothing therefore gives an empty text and not the one before.
    const auto connect = [&] {
        await(prompter.track({AppRatingEvent::vpnConnectedSuccessfully}));
        return std::exchange(told, {});
    };
    int requests = 0;
    prompter.requestReview = [&] { ++requests; };
    EXPECT_EQ(connect(), "prompt_skipped_too_soon");
    moveBack("rating.install_date", 7 * 24h);
    await(prompter.track({AppRatingEvent::vpnDisconnectFailure}));
    // The failure holds the prompt back for 30 minutes: 29 are too few. After one more, two
    // connects pass in silence and the next one asks.
    moveBack("rating.last_negative_event_at", 29min);
    EXPECT_EQ(connect(), "prompt_skipped_negative_context");
    moveBack("rating.last_negative_event_at", 1min);
    EXPECT_EQ(connect() + connect(), "");
    EXPECT_EQ(connect(), "prompt_attempted");
    // 89 days after a request are too few, and one more makes the 90 that are needed.
    moveBack("rating.last_requested_at", 89 * 24h);
    EXPECT_EQ(connect(), "prompt_skipped_too_soon");
    moveBack("rating.last_requested_at", 24h);

    // With nobody to carry out the request, the connect must not use up the attempt. The very next
    // one with a handler still asks, and the year counts two requests.
    const auto store = std::exchange(prompter.requestReview, nullptr);
    EXPECT_EQ(connect(), "");
    prompter.requestReview = store;
    EXPECT_EQ(connect(), "prompt_attempted");
    EXPECT_EQ(AppRatingPrompter::requestCountInYear(), 2);

    moveBack("rating.last_requested_at", 365 * 24h);
    moveBack("rating.request_count_window_start", 365 * 24h);
    EXPECT_EQ(AppRatingPrompter::requestCountInYear(), 0);
    // A year has passed and the count is back at zero, so the opting out is what keeps this
    // connect from asking.
    prompter.optOut();
    connect();
    EXPECT_EQ(requests, 2);
}
