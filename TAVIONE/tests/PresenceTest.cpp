/*
 * Tests when the program opens a window unasked, when closing the last one ends it, and what links
 * and shortcuts do. The fixture builds a test world with its own clock, then Presence, and notes
 * in ended that Quitting has decided. The tests let time pass with world.advance and make the tray
 * come and go through a Bar, which plays the desktop's tray watcher on the session bus. What
 * counts is the order of tray, closing and waiting, so the same steps in another order can expect
 * the opposite. The last test stands apart and reads pixels of the menu bar picture.
 */
#include "TAVIONE/launch/Presence.h"

#include "Platform/defaults/Defaults.h"
#include "Platform/desktop/Quitting.h"
#include "Platform/desktop/Tray.h"
#include "Platform/testing/TestWorld.h"
#include "TAVICore/credentials/KeychainHelper.h"
#include "TAVIONE/connection/VPNManager.h"
#include "TAVIONE/firstrun/FirstRunCoordinator.h"
#include "TAVIONE/launch/MenuBarIcon.h"
#include "TAVIONE/launch/Shortcuts.h"
#include "TAVIONE/shell/AppMessages.h"
#include "TAVIONE/shell/MacWindowManager.h"
#include "TAVIUIKit/messages/MacFeedbackCenter.h"
#include "TAVIUIKit/testing/Hands.h"
#include "TAVIUIKit/theme/Theme.h"

#include <gtest/gtest.h>

#include <QDBusConnection>
#include <QDBusMessage>

namespace {

/// The desktop's bar, as long as it lives.
class Bar : public QObject {
    Q_OBJECT
    Q_CLASSINFO("D-Bus Interface", "org.kde.StatusNotifierWatcher")
    Q_PROPERTY(bool IsStatusNotifierHostRegistered MEMBER hasHost_)

public:
    Bar()
    {
        // The object is exported before the name is taken, because whoever sees the name appear
        // may read the host property at once.
        bus_.registerObject("/StatusNotifierWatcher", this, QDBusConnection::ExportAllProperties);
        bus_.registerService("org.kde.StatusNotifierWatcher");
        // Construction and destruction both wait until Tray has noticed, so a test goes on from a
        // known state.
        waitUntil([] { return Tray::shared().isThere.get(); });
    }
    ~Bar() override
    {
        bus_.unregisterService("org.kde.StatusNotifierWatcher");
        waitUntil([] { return !Tray::shared().isThere; });
    }

private:
    // A connection of its own makes the watcher a different bus client from the shared session
    // connection.
    QDBusConnection bus_ = QDBusConnection::connectToBus(QDBusConnection::SessionBus, "bar");
    bool hasHost_ = true;
};

class PresenceTest : public testing::Test {
protected:
    PresenceTest()
    {
        for (const auto *step : {"hasGivenDataConsent", "hasShownAppleSignInGate", "hasCompletedMacInitSetup"})
            Defaults::standard().set(step, true);
        KeychainHelper::shared().saveToken("token");
        QObject::connect(&Quitting::shared(), &Quitting::decided, [this] { ended = true; });
        settle();
    }
    void closeMainWindow()
    {
        windows.window(MacWindowManager::Main)->close();
        settle();
    }

    // Members are built in this order and destroyed in reverse, so the world stands before
    // Presence starts and outlasts it.
    TestWorld world;
    MacWindowManager &windows = MacWindowManager::shared();
    Presence presence;
    bool ended = false;
};

} // namespace

TEST_F(PresenceTest, WithoutATrayAWindowOpensAndTheLastOneEndsTheProgram)
{
    world.advance(Presence::trayPatience);
    ASSERT_TRUE(windows.window(MacWindowManager::Main));
    world.advance(60s);

    windows.close(MacWindowManager::Main);
    // Settings opens before the events of the closing are settled, so the program must not count
    // as windowless in between.
    windows.showSettingsWindow();
    settle();
    EXPECT_FALSE(ended) << "one window gave way to another";

    // A decision of false keeps the program running. With neither tray nor window nobody could
    // reach it, so the main window has to return.
    Quitting::shared().decision = []() -> Task<bool> { co_return false; };
    windows.close(MacWindowManager::Settings);
    settle();
    ASSERT_TRUE(windows.window(MacWindowManager::Main)) << "the program goes on unseen";

    Quitting::shared().decision = {};
    closeMainWindow();
    EXPECT_TRUE(ended);
}

TEST_F(PresenceTest, ALateTrayIsWaitedForAndALostOneMissed)
{
    world.advance(2s);
    {
        // The tray lives as long as this block. Inside it 60 s bring no window and closing ends
        // nothing; after it the patience runs again and a window opens.
        const Bar bar;
        world.advance(60s);
        EXPECT_FALSE(windows.hasWindow());
        Presence::open();
        closeMainWindow();
        EXPECT_FALSE(ended || windows.hasWindow());
    }
    world.advance(Presence::trayPatience);
    EXPECT_TRUE(windows.hasWindow());
}

TEST_F(PresenceTest, ATrayThatComesWhileTheKeyringAsksNeedsNoWindow)
{
    const Promise<> answered;
    // The task hangs on the promise until finish(), so the patience runs out while the first run
    // still waits. By the time it goes on, the tray is there.
    FirstRunCoordinator::shared().start(start([answered]() -> Task<> { co_await answered; }));
    world.advance(Presence::trayPatience);
    const Bar bar;
    answered.finish();
    settle();
    EXPECT_FALSE(windows.hasWindow());
}

TEST_F(PresenceTest, ALastWindowEndsNoProgramWhoseTrayIsStillOnItsWay)
{
    const auto openAndClose = [this] {
        Presence::open();
        closeMainWindow();
    };
    // The window is there after 5 s and is closed. The bar comes 20 s later, and the program must
    // still be running then.
    world.advance(5s);
    closeMainWindow();
    world.advance(20s);
    {
        const Bar bar;
        world.advance(10s);
        EXPECT_FALSE(ended);
    }
    openAndClose();
    EXPECT_FALSE(ended) << "it was there a moment ago";
    world.advance(Presence::lateTrayPatience);
    EXPECT_TRUE(ended);

    // The flag is cleared by hand, since nothing else resets it. The wait for a late tray has been
    // used up, so this closing ends the program without any time passing.
    ended = false;
    openAndClose();
    EXPECT_TRUE(ended) << "the login is over";
}

TEST_F(PresenceTest, WithTheVPNOnThePersonIsAskedAtOnce)
{
    world.advance(Presence::trayPatience);
    // With the VPN connected no time passes between closing and the decision, unlike the wait for
    // a late tray above.
    VPNManager::shared().setStatus(VPNStatus::connected);
    closeMainWindow();
    EXPECT_TRUE(ended);
}

TEST_F(PresenceTest, AVPNThatComesUpWhileATrayIsAwaitedIsShownAndNotAskedAbout)
{
    world.advance(Presence::trayPatience);
    closeMainWindow();
    // Here the VPN connects after the closing, during the wait. When the wait is over the main
    // window comes back and no decision is made.
    VPNManager::shared().setStatus(VPNStatus::connected);
    world.advance(Presence::lateTrayPatience);
    settle();
    EXPECT_TRUE(windows.window(MacWindowManager::Main));
    EXPECT_FALSE(ended);
}

TEST_F(PresenceTest, ATrayIsNotMissedWhileTheScreenIsLocked)
{
    const auto lock = [](bool isLocked) {
        auto signal = QDBusMessage::createSignal("/org/gnome/ScreenSaver", "org.gnome.ScreenSaver", "ActiveChanged");
        signal << isLocked;
        QDBusConnection::sessionBus().send(signal);
        // While the screen is locked Tray reports itself as there, even without a watcher;
        // unlocking brings back the true state.
        EXPECT_TRUE(waitUntil([&] { return Tray::shared().isThere == isLocked; }));
    };
    {
        // The bar comes and goes at once, so this is a tray that was there and got lost, not one
        // that never came.
        const Bar bar;
    }
    lock(true);
    world.advance(60s);
    EXPECT_FALSE(windows.hasWindow());

    lock(false);
    world.advance(Presence::trayPatience);
    EXPECT_TRUE(windows.hasWindow()) << "it hasn't come back";
}

TEST_F(PresenceTest, ALinkIsPassedOnAndShowsTheProgramButClosesNoWindow)
{
    windows.showSettingsWindow();
    QStringList arrived;
    const auto links = observe<LinkArrived>([&](const LinkArrived &message) { arrived << message.link; });
    Presence::open({"tavione://open/server"});
    settle();
    EXPECT_EQ(arrived, QStringList("tavione://open/server"));
    EXPECT_TRUE(windows.window(MacWindowManager::Settings));

    windows.showServerPickerWindow();
    // This leaves just the server picker open, so the main window found below must have been
    // opened by the link.
    windows.close(MacWindowManager::Settings);
    Presence::open({"tavi-vpn://open"});
    EXPECT_TRUE(windows.window(MacWindowManager::Main)) << "not every link has a window of its own";
}

TEST_F(PresenceTest, ShortcutsWorkUnderAMessageToo)
{
    const Shortcuts shortcuts;
    MacFeedbackCenter::shared().show({.title = "In the way", .primaryLabel = "OK"});
    Hands hands(windows.show(MacWindowManager::Main));
    ASSERT_TRUE(hands.waitFor("In the way"));
    hands.press(Qt::Key_Comma, Qt::ControlModifier);
    ASSERT_TRUE(windows.window(MacWindowManager::Settings));

    // The key goes to the settings window, so that one closes while the main window stays and
    // keeps the program alive.
    Hands(*windows.window(MacWindowManager::Settings)).press(Qt::Key_W, Qt::ControlModifier);
    EXPECT_FALSE(windows.window(MacWindowManager::Settings));
    EXPECT_FALSE(ended);
    hands.press(Qt::Key_Q, Qt::ControlModifier);
    EXPECT_TRUE(ended);
}

TEST(MenuBarIcon, ShowsWholeOnLightAndDarkBars)
{
    for (const auto state : {VPNStatus::disconnected, VPNStatus::connecting, VPNStatus::connected}) {
        const QImage picture = MenuBarIcon::pictureFor({state}, 22);
        QColor ink = Qt::transparent;
        // Looks down column 10 for its most opaque pixel and takes that as the ink. The weaker of
        // its contrasts with white and black must exceed 2.9, so one colour serves both kinds of
        // bar.
        for (int y = 0; y < 22; ++y)
            if (picture.pixelColor(10, y).alpha() > ink.alpha())
                ink = picture.pixelColor(10, y);
        EXPECT_GT(std::min(Theme::contrast(ink, Qt::white), Theme::contrast(ink, Qt::black)), 2.9) << state;
        // Alpha is not negative, so a sum of 0 means that the top and bottom rows are both clear
        // there and the drawing is not cut off.
        EXPECT_EQ(picture.pixelColor(10, 0).alpha() + picture.pixelColor(10, 21).alpha(), 0) << state;
    }
}

#include "PresenceTest.moc"
