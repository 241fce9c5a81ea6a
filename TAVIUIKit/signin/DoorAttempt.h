#pragma once

#include "Platform/tasks/TaskOwner.h"
#include "TAVICore/api/APIError.h"

/// The failure of a sign-in that got no answer in time, or was cancelled. Its request may still be on the way: what was
/// sent can't be taken back, and may yet succeed.
struct FailedSignIn : APIError {
    FailedSignIn(const APIError &error, Task<> request) : APIError(error), request(std::move(request)) {}

    Task<> request;
};

/// The sign-in that a screen waits for. It runs outside of the screen, which its success closes: when the screen goes,
/// it is cancelled and comes to an orderly end. Only the newest attempt's failure is heard of, but the success of all
/// that was sent, until the screen goes.
class DoorAttempt {
public:
    ~DoorAttempt() { cancel(); }

    /// Cancels the running attempt and starts `door`. `ended` gets its error, or null on success, which may follow an
    /// error.
    void start(Task<> door, std::function<void(const std::exception_ptr &)> ended);
    /// Cancels the running attempt, whose `ended` is then called only if what was sent succeeds all the same.
    void cancel();
    bool isRunning() const { return running_.has_value(); }

private:
    std::optional<Task<std::exception_ptr>> running_;
    TaskOwner watcher_;
};
