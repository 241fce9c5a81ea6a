#pragma once

#include "Platform/tasks/TaskOwner.h"
#include "TAVICore/api/APIError.h"

/// The failure of a sign-in that got no answer in time, while its request is still on the way: what was sent can't be
/// taken back, and may yet succeed.
struct UnansweredSignIn : APIError {
    UnansweredSignIn(const APIError &error, Task<> request) : APIError(error), request(std::move(request)) {}

    Task<> request;
};

/// The sign-in that a screen waits for. It runs outside of the screen, which its success closes: when the screen goes,
/// it is cancelled and comes to an orderly end. Only the newest attempt is heard of again, and the late success of an
/// unanswered one.
class DoorAttempt {
public:
    ~DoorAttempt() { cancel(); }

    /// Cancels the running attempt and starts `door`. `ended` gets its error, or null on success, which may follow an
    /// error.
    void start(Task<> door, std::function<void(const std::exception_ptr &)> ended);
    /// Cancels the running attempt, whose `ended` is then never called.
    void cancel();
    bool isRunning() const { return running_.has_value(); }

private:
    std::optional<Task<std::exception_ptr>> running_;
    TaskOwner watcher_;
};
