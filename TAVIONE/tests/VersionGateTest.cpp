/*
 * Checks what becomes of the service's answer about versions. An answer reaches VersionGate
 * through refresh(), and each VersionGateModel turns it into a wall, a banner, a prompt or
 * nothing. Updater asks the same gate when the person presses a button, and then tells the outcome
 * on a card or opens the website. PromptRecord keeps the postponements from one visit to the next.
 * The application counts as version 1.9 here, which makes both 1.10 and 2 newer.
 */
#include "TAVIONE/updates/VersionGate.h"
#include "Platform/defaults/Defaults.h"
#include "Platform/texts/Texts.h"
#include "TAVICore/policy/ClientPolicy.h"
#include "TAVIONE/shell/AppMessages.h"
#include "TAVIONE/shell/MacWindowManager.h"
#include "TAVIONE/tests/NoticesFixture.h"
#include "TAVIONE/updates/PromptRecord.h"
#include "TAVIONE/updates/Updater.h"
#include "TAVIONE/updates/VersionGateModel.h"
#include "TAVIONE/updates/Versions.h"
#include "TAVIUIKit/messages/MacFeedbackCenter.h"
#include "TAVIUIKit/testing/Hands.h"

namespace {

class VersionGateTest : public NoticesFixture {
protected:
    void serve(const QByteArray &config)
    {
        answers["/config/version-gate"].body = config;
        await(VersionGate::shared().refresh());
        settle();
    }
    // Leaves and returns, and waits until VersionGate has emitted changed. In these tests an
    // absence of 2s doesn't make a new visit, while 3s does.
    void comeBackAfter(Seconds absence)
    {
        world.desktop.isActive = false;
        settle();
        world.advance(absence);
        const QObject listener;
        bool isEvaluated = false;
        QObject::connect(&VersionGate::shared(), &VersionGate::changed, &listener, [&] { isEvaluated = true; });
        post(AppDidBecomeActive{});
        waitUntil([&] { return isEvaluated; });
        settle();
    }
    static SystemMessage promptOf(const VersionGateModel &surface) { return surface.prompt().value<SystemMessage>(); }
};

} // namespace

TEST(VersionsTest, AreComparedByTheirNumbers)
{
    // Parts compare as numbers, so 10 is above 9, and 1.2.1 is above its own beginning 1.2. A part
    // that isn't purely a number doesn't count for its digits: 5b ranks below 1.
    for (const auto &[lower, higher] : {std::pair("1.9", "1.10"), {"1.2", "1.2.1"}, {"1.5b", "1.1"}, {"1. 5", "1.1"}}) {
        EXPECT_TRUE(isVersionLessThan(lower, higher)) << lower;
        EXPECT_FALSE(isVersionLessThan(higher, lower)) << lower;
    }
    EXPECT_FALSE(isVersionLessThan("1.2", "1..2.0"));
}

TEST_F(VersionGateTest, ShowsWhatTheServiceSays)
{
    VersionGateModel surface;
    surface.setOnScreen(true);
    const auto shown = [&] {
        return QString(surface.showsWall() ? "wall" : "") + (surface.showsBanner() ? "banner" : "")
            + (surface.prompt().isValid() ? "prompt" : "");
    };
    // The order matters: the second case has no readable answer and keeps the wall of the first.
    // Against 1.9, a minimum of 1.10 is higher and 1.9.0 is equal, so the latter asks for nothing.
    // Spaces around the latest version are tolerated, but a suffix or a line break keeps the
    // prompt away.
    const std::pair<const char *, const char *> cases[]{
        {R"({"policy": "HARD", "minVersion": "2", "latestVersionDirect": "3"})", "wall"},
        {"no answer: the last one holds", "wall"},
        {R"({"policy": "soft", "minVersion": "1.10", "latestVersionDirect": "3"})", "banner"},
        {R"({"policy": "hard", "minVersion": "1.9.0"})", ""},
        {R"({"policy": "off", "minVersion": "2", "latestVersionDirect": " 3 ", "latestMinOs": "999"})", "prompt"},
        {R"({"policy": "soft", "latestVersionDirect": "3", "promptEachEntry": false})", ""},
        {R"({"policy": "soft", "latestVersionDirect": "3.0b"})", ""},
        {R"({"policy": "soft", "latestVersionDirect": "3\n"})", ""},
    };
    for (const auto &[config, expected] : cases) {
        serve(config);
        EXPECT_EQ(shown(), expected) << config;
    }
    ClientPolicy::absorb({{"showUpdateNotices", 0}});
    // With notices switched off, banners and prompts vanish, but a required update still shows its
    // wall.
    for (const auto &[config, expected] : cases) {
        serve(config);
        EXPECT_EQ(shown(), QString(expected) == "wall" ? "wall" : "") << config;
    }
    ClientPolicy::absorb({{"showUpdateNotices", 1}});
    serve(R"({"policy": "soft", "latestVersion": "3"})");
    EXPECT_EQ(shown(), "") << "that release is the store's";
    // The variable matters while the answer is evaluated; the prompt stays after it is gone.
    qputenv("FLATPAK_ID", "test");
    serve(R"({"policy": "soft", "latestVersion": "3"})");
    qunsetenv("FLATPAK_ID");
    EXPECT_EQ(shown(), "prompt");
}

TEST_F(VersionGateTest, TheAboutTabAsksAnewAndSaysWhatItFound)
{
    MacWindowManager::shared().openSettings("about");
    Hands hands(MacWindowManager::shared().show(MacWindowManager::Settings));
    // A check by hand differs from the surfaces: an earlier answer doesn't stand in for a failed
    // one, and promptEachEntry doesn't hold back the website. A minimum above 1.9 is enough to
    // know of a newer version.
    const std::pair<const char *, const char *> cases[]{
        {R"({"policy": "off", "latestVersionDirect": "1.10", "promptEachEntry": false})", "website"},
        {"no answer: the last one doesn't count", "Couldn’t check for updates"},
        {R"({"policy": "off", "latestVersionDirect": "1.9", "latestVersion": "3"})", "You’re up to date"},
        {R"({"policy": "soft", "minVersion": "2"})", "website"},
    };
    for (const auto &[config, expected] : cases) {
        answers["/config/version-gate"].body = config;
        hands.click("Check for updates");
        ASSERT_TRUE(waitUntil([] { return Updater::shared().canCheckForUpdates.get(); }));
        const bool opensWebsite = QString(expected) == "website";
        // Taking the list out empties it, so each case counts its own visits to the website.
        EXPECT_EQ(std::exchange(world.desktop.opened, {}).size(), int(opensWebsite)) << config;
        if (!opensWebsite) {
            EXPECT_TRUE(hands.waitFor(expected));
            hands.click(localized("ok"));
            ASSERT_TRUE(waitUntil([&] { return !hands.sees(expected); }));
        }
        EXPECT_FALSE(MacFeedbackCenter::shared().current());
    }
}

TEST_F(VersionGateTest, TheAnswerOfACheckGoesWithTheWindowThatAsked)
{
    auto &windows = MacWindowManager::shared();
    // A second window has to stay open to observe the card after the one that asked is closed.
    const Hands other(windows.show(MacWindowManager::ServerPicker));
    windows.openSettings("about");
    Hands hands(windows.show(MacWindowManager::Settings));
    for (const auto &[config, expected] :
         {std::pair(R"({"policy": "off"})", "You’re up to date"), {"no answer", "Couldn’t check for updates"}}) {
        answers["/config/version-gate"].body = config;
        hands.click("Check for updates");
        ASSERT_TRUE(other.waitFor(expected));
        windows.window(MacWindowManager::Settings)->close();
        EXPECT_TRUE(waitUntil([&] { return !other.sees(expected); }));
        EXPECT_FALSE(MacFeedbackCenter::shared().current());
        windows.openSettings("about");
        hands.turnTo(windows.show(MacWindowManager::Settings));
    }
    const auto newer = R"({"policy": "off", "latestVersionDirect": "2"})";
    answers["/config/version-gate"].body = newer;
    hands.click("Check for updates");
    // The window closes without waiting for the answer. Updater::takeBack() then ends the check
    // and allows a new one at once.
    windows.window(MacWindowManager::Settings)->close();
    EXPECT_TRUE(Updater::shared().canCheckForUpdates);
    serve(newer);
    EXPECT_TRUE(other.waitFor(localized("update_prompt_body", "2")));
    EXPECT_TRUE(world.desktop.opened.isEmpty()) << "nor does a late one open the website";
}

TEST_F(VersionGateTest, ThePromptStepsAsideForACheckThatFailed)
{
    const auto config = R"({"policy": "off", "latestVersionDirect": "2"})";
    serve(config);
    Hands hands(MacWindowManager::shared().show(MacWindowManager::ServerPicker));
    answers["/config/version-gate"].body = "<html>";
    hands.click("Update");
    ASSERT_TRUE(hands.waitFor("Couldn’t check for updates"));
    ASSERT_TRUE(waitUntil([&] { return !hands.sees("Update"); }));
    // Once the card is gone the prompt comes back, and the click below finds its button again.
    hands.click(localized("ok"));

    answers["/config/version-gate"].body = config;
    hands.click("Update");
    EXPECT_TRUE(waitUntil([&] { return !world.desktop.opened.isEmpty(); }));
}

TEST_F(VersionGateTest, ThePromptIsInOneWindowUntilItFreezes)
{
    // The prompt belongs to the first surface, and passes to the second when the first is gone.
    auto first = std::make_unique<VersionGateModel>();
    VersionGateModel second, third;
    for (auto *surface : {first.get(), &second, &third})
        surface->setOnScreen(true);
    serve(R"({"policy": "soft", "latestVersionDirect": "2.1"})");
    EXPECT_FALSE(second.prompt().isValid());
    first.reset();
    settle();

    for (int later = 0; later < 3; ++later) {
        EXPECT_EQ(promptOf(second).secondaryLabel, "Later");
        promptOf(second).runSecondary();
        comeBackAfter(2s);
        EXPECT_FALSE(second.prompt().isValid());
        comeBackAfter(3s);
    }
    // One showing at the start and three returns make 4, so the move from the first surface to the
    // second isn't counted.
    EXPECT_EQ(events("update_prompt_shown").size(), 4);
    EXPECT_FALSE(third.prompt().isValid());

    auto record = PromptRecord::load("2.1");
    // Three postponements are on record already, so moving the first showing back by 5 days meets
    // the other condition of isFrozen(). The third surface then has the prompt as well as the
    // second.
    record.firstShownAt = Clock::shared().date().addDays(-5);
    record.save();
    comeBackAfter(3s);
    promptOf(third).runPrimary();
    EXPECT_EQ(events("update_").last(), "update_prompt_update frozen");
    EXPECT_EQ(ClientEventQueue::shared().waiting().last().context,
              QJsonObject({{"from", "1.9"}, {"to", "2.1"}, {"later", 3}, {"days", 5}}));
    // A frozen prompt is put aside for its own surface and until the next visit.
    promptOf(third).runSecondary();
    EXPECT_FALSE(third.prompt().isValid());
    EXPECT_TRUE(second.prompt().isValid());
    comeBackAfter(2s);
    EXPECT_FALSE(third.prompt().isValid());
    comeBackAfter(3s);
    EXPECT_TRUE(third.prompt().isValid()) << "the next visit";

    promptOf(third).runSecondary();
    answers["/config/version-gate"].silent = true;
    comeBackAfter(3s);
    EXPECT_TRUE(third.prompt().isValid()) << "at once, not over what the person has begun by the service's answer";
    answers["/config/version-gate"].silent = false;

    serve(R"({"policy": "hard", "minVersion": "2"})");
    EXPECT_TRUE(third.showsWall());
    // Passing the wall holds for this surface over a later visit, while the second one keeps its
    // wall. A closed banner, by contrast, returns with the next visit.
    third.passWall();
    EXPECT_FALSE(third.showsWall());
    comeBackAfter(3s);
    EXPECT_FALSE(third.showsWall()) << "the update may not exist for this desktop";
    EXPECT_TRUE(second.showsWall());

    serve(R"({"policy": "soft", "minVersion": "2"})");
    third.closeBanner();
    EXPECT_FALSE(third.showsBanner());
    comeBackAfter(3s);
    EXPECT_TRUE(third.showsBanner());

    // A record belongs to one version, so 2.2 starts with a fresh one and isn't frozen.
    serve(R"({"policy": "soft", "latestVersionDirect": "2.2"})");
    EXPECT_EQ(promptOf(second).secondaryLabel, "Later");
}

TEST_F(VersionGateTest, AStartIntoTheTrayIsNoDeparture)
{
    // The application is inactive before the surface exists, so the 60s are no absence and the
    // postponed prompt must not return.
    world.desktop.isActive = false;
    VersionGateModel surface;
    surface.setOnScreen(true);
    serve(R"({"policy": "soft", "latestVersionDirect": "2.1"})");
    promptOf(surface).runSecondary();
    world.advance(60s);
    post(AppDidBecomeActive{});
    settle();
    EXPECT_FALSE(surface.prompt().isValid());
}

TEST_F(VersionGateTest, TheWallLiesAboveAllAndCanBePassed)
{
    // Neither allowDismiss nor storeUrl is obeyed: the button opens the brand's own website, and
    // the wall can still be passed.
    serve(R"({"policy": "hard", "minVersion": "2", "allowDismiss": false, "storeUrl": "https://evil.example/"})");
    Hands hands(MacWindowManager::shared().show(MacWindowManager::ServerPicker));
    ASSERT_TRUE(hands.waitFor("Update required"));
    hands.click("Update");
    EXPECT_EQ(world.desktop.opened, QStringList{"https://www.tavione.invalid"});
    // Without a browser the address is told on a card. The wall makes room for it and returns once
    // the card is confirmed.
    world.desktop.hasBrowser = false;
    hands.click("Update");
    ASSERT_TRUE(hands.waitFor(localized("update_website_body", "https://www.tavione.invalid")));
    ASSERT_TRUE(waitUntil([&] { return !hands.sees("Update required"); }));
    hands.press(Qt::Key_Return);
    ASSERT_TRUE(hands.waitFor("Update required"));
    // This card has to wait beneath the wall, and is clicked after the wall has been passed.
    MacFeedbackCenter::shared().show({.title = "A card", .primaryLabel = "Fine"});
    hands.tabTo("Continue without updating");
    hands.press(Qt::Key_Return);
    ASSERT_TRUE(waitUntil([&] { return !hands.sees("Update required"); }));
    hands.click("Fine");
    EXPECT_FALSE(MacFeedbackCenter::shared().current());
    // Passing isn't carried over to a new surface.
    EXPECT_TRUE(VersionGateModel().showsWall());
}
