#pragma once

#include "Platform/tasks/Promise.h"

#include "Platform/tasks/Loop.h"

/// Runs blocking or heavy work on a worker thread and comes back with its result. The work gets
/// copies of what it needs and touches no state of the loop. It cannot be stopped: a cancelled wait
/// throws TaskCancelled at once, and the work's result is dropped. What may wait for others for long has workers of its
/// own, or all of them would soon do nothing else.
template <class F>
Task<std::invoke_result_t<F>> runInBackground(F work, QThreadPool *workers = QThreadPool::globalInstance())
{
    using T = std::invoke_result_t<F>;
    auto done = std::make_shared<Promise<T>>();
    Loop::backgroundBegan();
    workers->start([work = std::move(work), done]() mutable {
        std::function<void()> end;
        try {
            if constexpr (std::is_void_v<T>) {
                work();
                end = [done] { done->finish(); };
            } else {
                end = [done, value = work()] { done->finish(value); };
            }
        } catch (...) {
            end = [done, error = std::current_exception()] { done->failWith(error); };
        }
        done.reset();
        Loop::backgroundEnded(std::move(end));
    });
    co_return co_await *done;
}
