#pragma once

#include "Platform/tasks/TaskOwner.h"

/// The sign-in that a screen waits for. It runs outside of the screen, which its success closes: when the screen goes,
/// it is cancelled and comes to an orderly end. Only the newest attempt is heard of again.
class DoorAttempt {
public:
    ~DoorAttempt() { cancel(); }

    /// Cancels the running attempt and starts `door`. `ended` gets its error, or null on success.
    void start(Task<> door, std::function<void(const std::exception_ptr &)> ended);
    /// Cancels the running attempt, whose `ended` is then never called.
    void cancel();
    bool isRunning() const { return running_.has_value(); }

private:
    std::optional<Task<std::exception_ptr>> running_;
    TaskOwner watcher_;
};
