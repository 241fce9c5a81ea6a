/*
 * Runs one sign-in at a time and watches each attempt to its end, going on to wait for a request
 * that was still out when the attempt failed.
 */
#include "TAVIUIKit/signin/DoorAttempt.h"

/// The error as a result, so that none is logged as unseen when the screen has gone.
static Task<std::exception_ptr> errorOf(Task<> door)
{
    try {
        if (co_await isCancelled())
            throw TaskCancelled();
        co_await door;
    } catch (const std::exception &) {
        co_return std::current_exception();
    }
    co_return nullptr;
}

void DoorAttempt::start(Task<> door, std::function<void(const std::exception_ptr &)> ended)
{
    cancel();
    running_ = ::start(errorOf(std::move(door)));
    watcher_.start([this, attempt = *running_, ended]() -> Task<> {
        const auto error = co_await attempt;
        // A cancelled or replaced attempt no longer matches, so its error is dropped. running_ is
        // emptied first, so `ended` finds isRunning() false.
        if (running_ && running_->state() == attempt.state()) {
            running_.reset();
            ended(error);
        }
        if (const auto failed = errorAs<FailedSignIn>(error); failed && !co_await errorOf(failed->request))
            ended(nullptr);
    });
}

void DoorAttempt::cancel()
{
    if (const auto attempt = std::exchange(running_, {}))
        attempt->cancel();
}
