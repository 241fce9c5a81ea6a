/*
 * Repeats an operation until it ends without an exception or the attempts are used up. The
 * operation is called afresh each time, so it must bear being repeated.
 */
#include "TAVIONE/shell/DeliverWithRetry.h"

#include "Platform/tasks/Timing.h"
#include "TAVICore/log/AppLogger.h"

Task<bool> deliverWithRetry(QString label, int attempts, std::function<Task<>()> operation)
{
    Seconds wait = 2s;
    for (int attempt = 1; attempt <= attempts; ++attempt, wait *= 4) {
        try {
            co_await operation();
            if (attempt > 1)
                AppLogger::app.info("%s: delivered on attempt %ld", label, attempt);
            co_return true;
        } catch (const std::exception &) {
        }
        // With three attempts the waits are 2 s and 8 s, and none follows the last. The wait
        // stands outside the handler because co_await is not allowed in one.
        if (attempt < attempts)
            co_await sleep(wait);
    }
    AppLogger::app.error("%s: NOT DELIVERED after %ld attempts — the person's action is lost", label, attempts);
    co_return false;
}
