#include "Platform/desktop/Quitting.h"
#include "Platform/files/Files.h"
#include "Platform/tasks/Timing.h"
#include "Platform/testing/TestWorld.h"
#include "Platform/texts/Texts.h"
#include "TAVICore/brand/AppGroup.h"
#include "TAVICore/tunnel/AppGroupHygiene.h"
#include "TAVIONE/connection/VPNManager.h"
#include "TAVIONE/connection/WaitForTaskWithDeadline.h"
#include "TAVIONE/shell/AppMessages.h"
#include "TAVIONE/shell/DeliverWithRetry.h"
#include "TAVIONE/shell/MacQuitCoordinator.h"
#include "TAVIONE/shell/MacWindowManager.h"
#include "TAVIONE/shell/MenuBarIcon.h"
#include "TAVIONE/shell/Questions.h"

#include <gtest/gtest.h>

#include <QGuiApplication>
#include <QQuickItem>

#include <csignal>

namespace {

class FakeVPN : public VPNManager {
public:
    int disconnects = 0;
    void disconnect(bool userInitiated) override
    {
        EXPECT_FALSE(userInitiated);
        ++disconnects;
        status = {VPNStatus::disconnecting};
    }
};

class FakePerson : public Questions {
public:
    int asked = 0;
    Promise<int> answer;
    Task<int> ask(Question) override
    {
        ++asked;
        co_return co_await answer;
    }
};

class QuitTest : public testing::Test {
protected:
    QuitTest()
    {
        MacQuitCoordinator::shared();
        QObject::connect(&Quitting::shared(), &Quitting::decided, [this] { ended = true; });
    }
    void quit()
    {
        QEvent event(QEvent::Quit);
        QCoreApplication::sendEvent(qApp, &event);
        settle();
    }

    TestWorld world;
    FakeVPN &vpn = static_cast<FakeVPN &>(world.provide<VPNManager>(std::make_shared<FakeVPN>()));
    FakePerson &person = static_cast<FakePerson &>(world.provide<Questions>(std::make_shared<FakePerson>()));
    bool ended = false;
};

} // namespace

TEST_F(QuitTest, EndsAtOnceWithoutATunnel)
{
    for (const auto state : {VPNStatus::disconnected, VPNStatus::error}) {
        vpn.status = {state};
        ended = false;
        quit();
        EXPECT_TRUE(ended);
    }
    EXPECT_EQ(person.asked + vpn.disconnects, 0);
}

TEST_F(QuitTest, AsksThenEndsAsSoonAsTheTunnelIsDown)
{
    vpn.status = {VPNStatus::connected};
    quit();
    quit();
    EXPECT_EQ(person.asked, 1);
    person.answer.finish(1);
    settle();
    EXPECT_EQ(vpn.disconnects, 0);

    person.answer = {};
    quit();
    EXPECT_EQ(person.asked, 2);
    person.answer.finish(0);
    settle();
    EXPECT_EQ(vpn.disconnects, 1);
    world.advance(1s);
    EXPECT_FALSE(ended);
    vpn.status = {VPNStatus::disconnected};
    settle();
    EXPECT_TRUE(ended);
}

TEST_F(QuitTest, WaitsSixSecondsAtMostAndNotForASecondRequest)
{
    vpn.status = {VPNStatus::connecting};
    person.answer.finish(0);
    quit();
    vpn.status = {VPNStatus::error, "stuck"};
    world.advance(5.9s);
    EXPECT_FALSE(ended);
    world.advance(0.1s);
    EXPECT_TRUE(ended);

    ended = false;
    vpn.status = {VPNStatus::disconnecting};
    quit();
    EXPECT_TRUE(ended);
    EXPECT_EQ(person.asked, 1);
}

TEST_F(QuitTest, TheEndOfTheSessionWaitsForNoAnswer)
{
    vpn.status = {VPNStatus::connected};
    quit();
    raise(SIGTERM);
    waitUntil([&] { return vpn.disconnects == 1; });
    EXPECT_EQ(person.asked, 1);
    EXPECT_FALSE(ended);
}

class WindowTest : public testing::Test {
protected:
    bool isActive(MacWindowManager::Kind kind)
    {
        return waitUntil([&] { return windows.window(kind) && windows.window(kind)->isActive(); });
    }

    TestWorld world;
    MacWindowManager &windows = MacWindowManager::shared();
};

TEST_F(WindowTest, ThereIsOneOfEachKindAndAFreshOneAfterItClosed)
{
    const QPointer<QObject> first = windows.show(MacWindowManager::ServerPicker).rootObject();
    ASSERT_TRUE(first);
    EXPECT_EQ(windows.show(MacWindowManager::ServerPicker).rootObject(), first);
    windows.window(MacWindowManager::ServerPicker)->QWindow::close();
    EXPECT_FALSE(windows.window(MacWindowManager::ServerPicker));
    settle();
    EXPECT_FALSE(first);
    EXPECT_TRUE(windows.show(MacWindowManager::ServerPicker).rootObject());
}

TEST_F(WindowTest, SettingsGiveWayToTheMainWindowAndThatToThePanel)
{
    QStringList told;
    const auto opened = observe<SettingsWindowOpened>([&] { told << "opened"; });
    const auto closed = observe<SettingsWindowClosed>([&] { told << "closed"; });
    windows.showMainWindow();
    ASSERT_TRUE(isActive(MacWindowManager::Main));
    windows.showSettingsWindow();
    ASSERT_TRUE(isActive(MacWindowManager::Settings));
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
    const auto modeOf = [&](const QString &name) {
        return QFile::permissions(path(name)) & ~(QFile::ReadUser | QFile::WriteUser | QFile::ExeUser);
    };
    AppGroupHygiene::sweep();
    EXPECT_EQ(modeOf("vpn_config.json"), ownerOnly);
    EXPECT_EQ(modeOf("safari/ads.json"), open);
    EXPECT_EQ(modeOf("."), ownerOnly | QFile::ExeOwner);
    EXPECT_FALSE(QFile::exists(path("connect_debug.txt")));
}
