#pragma once

/// The process's one event loop, as far as our own code queues work on it. Everything queued runs in
/// the order in which it came; what is queued meanwhile waits for the loop's next turn, so that input
/// and painting are never starved.
class Loop {
public:
    static void later(std::function<void()> work);

    /// Whether anything queued, or any background work, has yet to run. For tests.
    static bool isBusy();

    /// Background work tells of its beginning on the loop, and hands its end over from its worker.
    static void backgroundBegan();
    static void backgroundEnded(std::function<void()> end);
};
