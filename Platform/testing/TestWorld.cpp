#include "Platform/testing/TestWorld.h"

#include "Platform/tasks/Loop.h"

#include <gtest/gtest.h>

TestWorld::TestWorld() : clock(static_cast<TestClock &>(world_.provide<Clock>(std::make_shared<TestClock>()))) {}

TestWorld::~TestWorld()
{
    settle();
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
    QTimer wakeUp;
    wakeUp.start(10);
    const QDeadlineTimer limit(10'000);
    while (!condition()) {
        if (limit.hasExpired()) {
            ADD_FAILURE() << "waited ten seconds in vain";
            return false;
        }
        QCoreApplication::processEvents(QEventLoop::WaitForMoreEvents);
    }
    return true;
}
