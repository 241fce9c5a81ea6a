/*
 * Fills a World with test services and keeps references to five of them, so that a test can steer
 * the clock, keychain, network, desktop and VPN which the code under test reaches through that
 * world. The free functions turn the Qt event loop: settle() drains it, waitUntil() turns it until
 * a condition holds, and runToEnd() builds on waitUntil() to see a task through. They run in real
 * time and don't move the world's clock.
 */
#include "Platform/testing/TestWorld.h"

#include "Platform/defaults/Defaults.h"
#include "Platform/desktop/LoginItem.h"
#include "Platform/files/Files.h"
#include "Platform/tasks/Loop.h"
#include "Platform/testing/TestBrowser.h"
#include "Platform/testing/TestNotifications.h"
#include "Platform/testing/TestVPN.h"
#include "Platform/trust/TrustRoots.h"

#include <gtest/gtest.h>

// Each cast holds because provide() gives back the service that was just made for that interface.
// world_ is declared before the references and so exists when they are bound.
TestWorld::TestWorld()
    : clock(static_cast<TestClock &>(world_.provide<Clock>(std::make_shared<TestClock>()))),
      keychain(static_cast<MemoryKeychain &>(world_.provide<Keychain>(std::make_shared<MemoryKeychain>()))),
      network(static_cast<TestNetwork &>(world_.provide<Network>(std::make_shared<TestNetwork>()))),
      desktop(static_cast<TestDesktop &>(world_.provide<Desktop>(std::make_shared<TestDesktop>()))),
      vpn(static_cast<TestVPN &>(world_.provide<VPNClient>(std::make_shared<TestVPN>())))
{
    world_.provide<ContentBlockers>(std::make_shared<TestBrowser>());
    world_.provide<Files>(std::make_shared<Files>(folder_.path()));
    world_.provide(std::make_shared<LoginItem>(folder_.filePath("autostart")));
    world_.provide<DefaultsSuites>(std::make_shared<DefaultsSuites>(DefaultsSuites::InMemory));
    world_.provide<Notifications>(std::make_shared<TestNotifications>());
    world_.provide(std::make_shared<TrustRoots>(TrustRoots::Roots::None));
}

TestWorld::~TestWorld()
{
    // Runs before the members are destroyed, so queued events and open work still find the
    // services and the folder.
    settle();
}

void PrintTo(const QString &text, std::ostream *out)
{
    *out << '"' << text.toStdString() << '"';
}

void settle()
{
    QCoreApplication::sendPostedEvents();
    QCoreApplication::processEvents();
    while (Loop::isBusy())
        QCoreApplication::processEvents(QEventLoop::WaitForMoreEvents);
}

bool waitUntil(const std::function<bool()> &condition)
{
    // Waiting for events sleeps until one comes. This timer brings one every 10 ms, so the
    // condition and the limit are looked at even when nothing else happens.
    QTimer wakeUp;
    wakeUp.start(10);
    const QDeadlineTimer limit(60'000);
    while (!condition()) {
        if (limit.hasExpired()) {
            ADD_FAILURE() << "waited a minute in vain";
            return false;
        }
        QCoreApplication::processEvents(QEventLoop::WaitForMoreEvents);
    }
    return true;
}

void runToEnd(std::shared_ptr<tasks::TaskState> task)
{
    // The watcher's own result isn't read here; await() takes the task's value or error from the
    // task itself.
    const auto watcher = start([task]() -> Task<> { co_await tasks::EndWait(task); });
    if (!waitUntil([&] { return watcher.isDone(); }))
        throw TimedOut();
}
