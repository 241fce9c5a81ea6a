#pragma once

#include "Platform/tasks/TaskOwner.h"

/// An owner of tasks that run one after another, in the order in which they came.
class TaskQueue {
public:
    template <class T> TaskOwner::Started<T> add(Task<T> task)
    {
        const auto started = tasks_.start(after(last_, std::move(task)));
        last_ = started.state();
        return started;
    }
    template <tasks::TaskFunction F> auto add(F function) { return add(runTask(std::move(function))); }

    void endAll() { tasks_.endAll(); }
    /// Waits until all have ended, those too that are added meanwhile.
    Task<> ended() const
    {
        while (last_ && !last_->isDone())
            co_await tasks::EndWait(last_);
    }

private:
    template <class T> static Task<T> after(std::shared_ptr<tasks::TaskState> before, Task<T> task)
    {
        co_await tasks::EndWait(std::exchange(before, nullptr));
        co_return co_await task;
    }

    std::shared_ptr<tasks::TaskState> last_;
    TaskOwner tasks_;
};
