/*
 * Exercises the window manager, the layout direction, the menu bar symbol, two task helpers and
 * the sweep of the shared folder. The window tests go through the one shared MacWindowManager and
 * wait for activation or settle() before looking at effects that arrive later. The retry and
 * deadline tests start a coroutine, move the clock of a TestWorld and then read the result, so
 * minutes of waiting are checked against exact numbers. The sweep test works on files that it
 * creates itself.
 */
#include "Platform/files/Files.h"
#include "Platform/tasks/Timing.h"
#include "Platform/testing/TestWorld.h"
#include "Platform/texts/Texts.h"
#include "TAVICore/brand/AppGroup.h"
#include "TAVICore/credentials/KeychainHelper.h"
#include "TAVICore/tunnel/AppGroupHygiene.h"
#include "TAVIONE/connection/profile/WaitForTaskWithDeadline.h"
#include "TAVIONE/launch/MenuBarIcon.h"
#include "TAVIONE/shell/AppMessages.h"
#include "TAVIONE/shell/DeliverWithRetry.h"
#include "TAVIONE/shell/MacWindowManager.h"

#include <gtest/gtest.h>

#include <QGuiApplication>
#include <QQuickItem>

class WindowTest : public testing::Test {
protected:
    // Activation arrives through the event loop, so this polls instead of looking once. The window
    // is looked up again on each poll and may still be null.
    bool isActive(MacWindowManager::Kind kind)
    {
        return waitUntil([&] { return windows.window(kind) && windows.window(kind)->isActive(); });
    }

    // Declared before the reference below, so the world exists by the time shared() is called.
    TestWorld world;
    MacWindowManager &windows = MacWindowManager::shared();
};

TEST_F(WindowTest, ThereIsOneOfEachKindAndAFreshOneAfterItClosed)
{
    // A QPointer turns null when its object is destroyed, which lets the test tell a reused window
    // from a new one and later see the old one go.
    const QPointer<QObject> first = windows.show(MacWindowManager::ServerPicker).rootObject();
    ASSERT_TRUE(first);
    EXPECT_EQ(windows.show(MacWindowManager::ServerPicker).rootObject(), first);
    // The manager must have forgotten the window as soon as it closes, while the root object is
    // only required to be gone after settle().
    windows.window(MacWindowManager::ServerPicker)->QWindow::close();
    EXPECT_FALSE(windows.window(MacWindowManager::ServerPicker));
    settle();
    EXPECT_FALSE(first);
    EXPECT_TRUE(windows.show(MacWindowManager::ServerPicker).rootObject());
}

TEST_F(WindowTest, SettingsGiveWayToTheMainWindowAndThatToThePanel)
{
    KeychainHelper::shared().saveToken("token");
    QStringList told;
    const auto opened = observe<SettingsWindowOpened>([&] { told << "opened"; });
    const auto closed = observe<SettingsWindowClosed>([&] { told << "closed"; });
    windows.showMainWindow();
    ASSERT_TRUE(isActive(MacWindowManager::Main));
    windows.showSettingsWindow();
    ASSERT_TRUE(isActive(MacWindowManager::Settings));
    // Opening the settings leaves the main window in place. The reverse does not hold: showing the
    // main window again closes the settings, and opening the panel closes the main window.
    EXPECT_TRUE(windows.window(MacWindowManager::Main));

    windows.showMainWindow();
    ASSERT_TRUE(isActive(MacWindowManager::Main));
    EXPECT_FALSE(windows.window(MacWindowManager::Settings));
    settle();
    EXPECT_EQ(told, QStringList({"opened", "closed"}));

    windows.togglePanel({});
    EXPECT_TRUE(windows.panel().isVisible());
    EXPECT_FALSE(windows.window(MacWindowManager::Main));
}

TEST_F(WindowTest, LanguageTurnsTheLayoutAndTheTitles)
{
    windows.showConsentWindow();
    // Sets the language, lets the change spread, and returns the direction of the whole
    // application. A regional tag such as "he-IL" must count like its base language.
    const auto side = [](const QString &language) {
        Texts::shared().language = language;
        settle();
        return QGuiApplication::layoutDirection();
    };
    for (const auto *language : {"ar", "fa", "he-IL", "ur"})
        EXPECT_EQ(side(language), Qt::RightToLeft) << language;
    for (const auto *language : {"en", "ru", "zh-Hans"})
        EXPECT_EQ(side(language), Qt::LeftToRight) << language;
}

TEST(MenuBarIcon, ShowsTheStateOfTheConnection)
{
    const std::pair<VPNStatus::State, const char *> symbols[]{
        {VPNStatus::disconnected, "shield"},   {VPNStatus::connecting, "shield.lefthalf.filled"},
        {VPNStatus::connected, "shield.fill"}, {VPNStatus::disconnecting, "shield.lefthalf.filled"},
        {VPNStatus::error, "shield"},
    };
    for (const auto &[state, symbol] : symbols)
        EXPECT_EQ(MenuBarIcon::symbolFor({state}), symbol);
}

TEST(DeliverWithRetry, WaitsLongerEachTimeAndGivesUpAfterTheLast)
{
    TestWorld world;
    // Seconds are the total wait between attempts. Three attempts with two failures wait 10 s and
    // succeed; three failures also take 10 s, because nothing is waited for after the last one,
    // and a single attempt never waits.
    const struct {
        int attempts;
        int failures;
        bool delivered;
        double seconds;
    } cases[]{{3, 0, true, 0}, {3, 2, true, 10}, {3, 3, false, 10}, {1, 1, false, 0}};
    for (const auto &expected : cases) {
        int calls = 0;
        const double begun = world.clock.uptime().count();
        double ended = 0;
        const auto delivery = start([&]() -> Task<bool> {
            const bool delivered = co_await deliverWithRetry("report", expected.attempts, [&]() -> Task<> {
                // Throws on the first calls and then succeeds: with failures at 2, calls 1 and 2
                // throw and call 3 returns.
                if (++calls <= expected.failures)
                    throw std::runtime_error("unreachable");
                co_return;
            });
            ended = world.clock.uptime().count();
            co_return delivered;
        });
        world.advance(100s);
        EXPECT_EQ(delivery.result(), expected.delivered);
        EXPECT_EQ(ended - begun, expected.seconds);
    }
}

TEST(WaitForTaskWithDeadline, GivesUpAfterTwoMinutesAndLeavesTheTaskAlone)
{
    TestWorld world;
    // A task of 119 s ends before the 120 s deadline and the wait gives true. One of 121 s gives
    // false, yet one second later it has finished without an error, so the deadline did not cancel
    // it.
    for (const auto &[needs, inTime] : {std::pair(119s, true), {121s, false}}) {
        const auto task = start([needs = needs]() -> Task<> { co_await sleep(needs); });
        const auto wait = start(waitForTaskWithDeadline(task));
        world.advance(120s);
        EXPECT_EQ(wait.result(), inTime);
        world.advance(1s);
        EXPECT_TRUE(task.isDone() && !task.state()->error());
    }
}

TEST(Installation, ClosesTheSharedFolderToOthers)
{
    TestWorld world;
    const auto path = [](const QString &name) { return *AppGroup::file(name); };
    constexpr auto ownerOnly = QFile::ReadOwner | QFile::WriteOwner;
    constexpr auto open = ownerOnly | QFile::ReadGroup | QFile::ReadOther;
    ASSERT_TRUE(Files::makeFolder(path("safari")));
    for (const auto *name : {"vpn_config.json", "connect_debug.txt", "safari/ads.json"}) {
        ASSERT_TRUE(Files::replace(path(name), "{}"));
        QFile::setPermissions(path(name), open);
    }
    // QFile::permissions() also reports the rights of the current user in separate User bits. They
    // are masked out so that the rest can be compared with owner, group and other bits.
    const auto modeOf = [&](const QString &name) {
        return QFile::permissions(path(name)) & ~(QFile::ReadUser | QFile::WriteUser | QFile::ExeUser);
    };
    // The sweep narrows a file at the top of the folder and the folder itself, deletes the debug
    // text, and leaves the file under "safari" readable to others. The folder keeps the owner's
    // execute bit, without which its owner could not enter it.
    AppGroupHygiene::sweep();
    EXPECT_EQ(modeOf("vpn_config.json"), ownerOnly);
    EXPECT_EQ(modeOf("safari/ads.json"), open);
    EXPECT_EQ(modeOf("."), ownerOnly | QFile::ExeOwner);
    EXPECT_FALSE(QFile::exists(path("connect_debug.txt")));
}
