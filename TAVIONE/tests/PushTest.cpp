#include "Platform/testing/TestPushService.h"
#include "TAVICore/configurations/SubscriptionStore.h"
#include "TAVIONE/connection/config/PersonalConfig.h"
#include "TAVIONE/notifications/NotificationManager.h"
#include "TAVIONE/shell/AppMessages.h"
#include "TAVIONE/signin/SignOut.h"
#include "TAVIONE/tests/LaunchFixture.h"

namespace {

constexpr auto registration = "/device/register";

class PushTest : public LaunchFixture {
protected:
    PushTest() { haveRunBefore(); }

    /// Returns how many registrations the person's return to the application has sent.
    int comeBack()
    {
        const int before = service.asked(registration);
        post(AppDidBecomeActive{});
        drain();
        return service.asked(registration) - before;
    }
    QStringList states() const
    {
        QStringList results;
        for (const auto &event : events("push_token_state"))
            results << event.result.value_or("");
        return results;
    }
    static bool isRegistered() { return Defaults::standard().get("fcm_token_registered", false); }

    TestPushService &push =
        static_cast<TestPushService &>(world.provide<PushService>(std::make_shared<TestPushService>()));
};

} // namespace

TEST_F(PushTest, WithoutATokenOnlyTheDeviceIsRegisteredAndTheFailureIsReportedOnce)
{
    launch();
    EXPECT_EQ(service.asked(registration), 1);
    EXPECT_EQ(comeBack(), 0);
    EXPECT_FALSE(isRegistered());
    EXPECT_EQ(states(), QStringList{"apns_failed"});
}

TEST_F(PushTest, ATokenIsSentUntilTheServiceHasItAndIsWithdrawnAtTheSignOut)
{
    push.token = QByteArray("\x0a\xff");
    launch();
    EXPECT_EQ(Defaults::standard().get<QString>("fcmToken"), "0aff");
    EXPECT_TRUE(isRegistered());
    EXPECT_EQ(comeBack(), 1);
    EXPECT_EQ(states(), QStringList{"apns_ok"});

    push.token = "new";
    service.troubles = {{.path = registration, .status = 400}};
    EXPECT_EQ(comeBack(), 1);
    EXPECT_FALSE(isRegistered());
    service.troubles.clear();
    push.token.reset();
    EXPECT_EQ(comeBack(), 1);
    EXPECT_EQ(comeBack(), 0);
    EXPECT_EQ(states(), QStringList({"apns_ok", "apns_ok", "apns_failed"}));

    push.token = "new";
    service.troubles = {{.path = registration, .delay = 2}};
    EXPECT_EQ(comeBack() + comeBack(), 1);
    signOut(false);
    pass(3s);
    EXPECT_EQ(service.asked("/device/unregister"), 1);
    EXPECT_FALSE(Defaults::standard().has("fcmToken"));
    EXPECT_FALSE(isRegistered());
    EXPECT_EQ(comeBack(), 0);
}

TEST_F(PushTest, AClickedNotificationIsFollowedToItsLink)
{
    launch();
    QStringList links;
    const auto arrivals = observe<LinkArrived>([&](const LinkArrived &it) { links << it.link; });
    push.tap({{"title", "News"}, {"deepLink", ""}});
    push.tap({{"title", "News"}, {"deepLink", "tavione://servers"}});
    drain();
    EXPECT_EQ(links, QStringList{"tavione://servers"});
}

TEST_F(PushTest, TheServicesResetBringsALostConfigurationBack)
{
    launch();
    pass(5s);
    SubscriptionStore::shared().clearAllForCacheReset();
    ASSERT_FALSE(storedPersonalConfig());
    push.deliver({{"action", "other"}, {"title", "News"}});
    drain();
    EXPECT_FALSE(logged("reset_vpn_config"));
    push.deliver({{"action", "reset_vpn_config"}});
    EXPECT_TRUE(passUntil([&] { return logged("forceRecoverConfig: re-fetched"); }));
    EXPECT_TRUE(storedPersonalConfig());
    EXPECT_EQ(NotificationManager::shared().unreadCount(), 1);

    signOut(false);
    drain();
    push.deliver({{"title", "For the one who left"}});
    drain();
    EXPECT_EQ(NotificationManager::shared().unreadCount(), 0);
}
