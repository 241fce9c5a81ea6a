#pragma once

#include "Platform/tasks/TaskOwner.h"
#include "Platform/testing/MemoryKeychain.h"
#include "Platform/testing/TestClock.h"
#include "Platform/testing/TestDesktop.h"
#include "Platform/testing/TestNetwork.h"
#include "Platform/world/World.h"

class TestVPN;

/// A world of a test's own: every service is fresh, time stands still until the test turns it, and
/// nothing outside of the test is read or written.
class TestWorld {
public:
    TestWorld();
    ~TestWorld();

    void advance(Seconds duration) { clock.advance(duration); }
    /// Puts a service in its place before anybody has asked for it.
    template <class T> T &provide(std::shared_ptr<T> service) { return world_.provide<T>(std::move(service)); }

private:
    QTemporaryDir folder_;
    World world_;

public:
    TestClock &clock;
    MemoryKeychain &keychain;
    TestNetwork &network;
    TestDesktop &desktop;
    TestVPN &vpn;
};

/// Lets a failed test print texts as texts.
void PrintTo(const QString &text, std::ostream *out);

/// Lets the loop run until nothing is queued and no background work is open.
void settle();

/// Lets the loop run until the condition holds; fails the test after a real minute.
bool waitUntil(const std::function<bool()> &condition);

/// Runs a task to its end, in real time; throws TimedOut when that doesn't come.
void runToEnd(std::shared_ptr<tasks::TaskState> task);

/// Runs a task to its end, and gives its result or throws its error.
template <class T> T await(Task<T> task)
{
    runToEnd(task.state());
    return task.result();
}
template <tasks::TaskFunction F> auto await(F function)
{
    return await(runTask(std::move(function)));
}
