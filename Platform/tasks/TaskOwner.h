#pragma once

#include "Platform/tasks/Task.h"

/// The tasks that an object has started. They end with it: what they wait for is dropped, and not one
/// more line of them runs. Declare it last among the members, so that it goes first. A task that
/// two have started ends with the second of them.
class TaskOwner {
public:
    TaskOwner();
    /// For an owner that lives in a task, and whose tasks use what that one holds: `owner(co_await runningTask())`.
    explicit TaskOwner(tasks::TaskState &holder);
    TaskOwner(const TaskOwner &) = delete;
    ~TaskOwner();

    /// A task that is started may be let go of; its handle is for those who want to wait or cancel.
    template <class T> class Started : public Task<T> {};

    /// Queues the task for a later turn of the loop; nothing of it runs inside this call.
    template <class T> Started<T> start(Task<T> task)
    {
        take(task.state());
        return {std::move(task)};
    }
    template <tasks::TaskFunction F> auto start(F function) { return start(runTask(std::move(function))); }

    void cancelAll();
    /// Ends all tasks at once, the last one first.
    void endAll();
    /// Ends the tasks of every owner there is: for the end of the process, or of a test.
    static void endEverything();

private:
    void take(std::shared_ptr<tasks::TaskState> task);

    /// Shared, because the last task may hold the owner itself.
    std::shared_ptr<std::list<std::shared_ptr<tasks::TaskState>>> tasks_;
    std::weak_ptr<tasks::TaskState> holder_;
};

/// The owner of tasks that belong to nobody in particular, and end with the process.
TaskOwner &processTasks();

template <class T> TaskOwner::Started<T> start(Task<T> task)
{
    return processTasks().start(std::move(task));
}
template <tasks::TaskFunction F> auto start(F function)
{
    return processTasks().start(std::move(function));
}
