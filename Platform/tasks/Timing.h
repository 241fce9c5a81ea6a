#pragma once

#include "Platform/tasks/Promise.h"
#include "Platform/tasks/TaskOwner.h"
#include "Platform/time/Clock.h"

/// Waits. False when the wait was cut short because the task was cancelled: some go on, others stop.
Task<bool> sleep(Seconds duration);
/// Waits the whole time, also in a task that is cancelled.
Task<> sleepThrough(Seconds duration);

/// A wait of its own for the operation. Cancelling it reaches an operation that it begins; one that was
/// started on its own goes on, and only the wait for it ends.
template <class T> Task<T> waitFor(Task<T> operation)
{
    co_return co_await operation;
}

/// The operation's result, or TimedOut when the time runs out first: the wait is cancelled then, and its
/// end awaited.
template <class T> Task<T> withTimeout(Seconds limit, Task<T> operation)
{
    const auto watched = waitFor(operation);
    bool ranOut = false;
    const Timer timer = Clock::shared().after(limit, [watched, &ranOut] {
        if (watched.isDone())
            return;
        ranOut = true;
        watched.cancel();
    });
    co_await watched.ended();
    if (ranOut)
        throw TimedOut();
    co_return watched.result();
}
template <tasks::TaskFunction F> auto withTimeout(Seconds limit, F operation)
{
    return withTimeout(limit, runTask(std::move(operation)));
}

/// The results of all, in their order. The first error cancels the others and is thrown when all have ended.
template <class T> Task<std::conditional_t<std::is_void_v<T>, void, QList<T>>> all(QList<Task<T>> operations)
{
    Promise<> settled;
    qsizetype open = operations.size();
    TaskOwner watchers(co_await runningTask());
    for (auto &operation : operations) {
        operation = waitFor(operation);
        watchers.start([operation, settled, &open]() -> Task<> {
            co_await operation.ended();
            if (--open == 0 || operation.state()->error())
                settled.finish();
        });
    }
    if (open > 0)
        co_await settled.unlessCancelled();
    std::exception_ptr firstError;
    for (const auto &operation : operations) {
        if (operation.isDone() && !firstError)
            firstError = operation.state()->error();
    }
    if (open > 0)
        watchers.cancelAll();
    for (const auto &operation : operations)
        co_await operation.ended();
    if (firstError)
        std::rethrow_exception(firstError);
    if constexpr (std::is_void_v<T>) {
        for (const auto &operation : operations)
            operation.result();
    } else {
        QList<T> results;
        for (const auto &operation : operations)
            results << operation.result();
        co_return results;
    }
}

/// The first result or error of one or more. The others are cancelled, and their ends awaited.
template <class T> Task<T> race(QList<Task<T>> operations)
{
    Promise<Task<T>> first;
    TaskOwner watchers(co_await runningTask());
    for (auto &operation : operations) {
        operation = waitFor(operation);
        watchers.start([operation, first]() -> Task<> {
            co_await operation.ended();
            first.finish(operation);
        });
    }
    const auto winner = co_await first.unlessCancelled();
    watchers.cancelAll();
    for (const auto &operation : operations)
        co_await operation.ended();
    if (!winner)
        throw TaskCancelled();
    co_return winner->result();
}

/// The first result. An operation begins when the one before has failed, or is still at work after `headStart`. When
/// all have failed, the last error is thrown.
template <class T> Task<T> firstToSucceed(QList<Task<T>> operations, Seconds headStart)
{
    const Promise<T> first;
    qsizetype open = operations.size();
    TaskOwner running(co_await runningTask());
    for (const auto &operation : operations) {
        const Promise<> next;
        running.start([&open, operation, first, next]() -> Task<> {
            try {
                first.finish(co_await operation);
            } catch (...) {
                if (--open == 0)
                    first.failWith(std::current_exception());
            }
            next.finish();
        });
        const Timer timer = Clock::shared().after(headStart, [next] { next.finish(); });
        co_await next;
        if (first.isDone())
            break;
    }
    co_return co_await first;
}
