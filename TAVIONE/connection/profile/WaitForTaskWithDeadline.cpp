#include "TAVIONE/connection/profile/WaitForTaskWithDeadline.h"

#include "Platform/tasks/Timing.h"

Task<bool> waitForTaskWithDeadline(Task<> task)
{
    try {
        co_await withTimeout(120s, std::move(task));
    } catch (const TimedOut &) {
        co_return false;
    }
    co_return true;
}
