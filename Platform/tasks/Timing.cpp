#include "Platform/tasks/Timing.h"

Task<bool> sleep(Seconds duration)
{
    const Promise<> rung;
    const Timer timer = Clock::shared().after(duration, [rung] { rung.finish(); });
    co_return co_await rung.unlessCancelled();
}

Task<> sleepThrough(Seconds duration)
{
    TaskOwner apart;
    co_await apart.start(sleep(duration)).ended();
}
