#pragma once

/// Thrown by a wait that was cut short because the task that waits was cancelled.
struct TaskCancelled : std::exception {
    const char *what() const noexcept override { return "cancelled"; }
};

/// Thrown to those who wait for a task whose owner has gone.
struct TaskEnded : std::exception {
    const char *what() const noexcept override { return "the task's owner has gone"; }
};

/// Thrown by withTimeout() when the time ran out.
struct TimedOut : std::exception {
    const char *what() const noexcept override { return "timed out"; }
};

/// The error when it is one of this kind; nothing for any other, and for none.
template <class E> std::optional<E> errorAs(const std::exception_ptr &error)
{
    try {
        if (error)
            std::rethrow_exception(error);
    } catch (const E &known) {
        return known;
    } catch (...) {
    }
    return std::nullopt;
}

/// What an error says of itself, for a log.
QString describe(const std::exception_ptr &error);

namespace tasks {
/// Logs the error of a task that nobody waited for; a cancelled one is none.
void logUnseenError(const std::exception_ptr &error);
} // namespace tasks
