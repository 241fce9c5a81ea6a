#pragma once

#include "Platform/tasks/Promise.h"
#include "Platform/values/Published.h"

/// Waits until a published value is as wanted, if only for a moment. False when the task is cancelled first.
///
///     co_await until(manager.status, &VPNStatus::isDown);
// NOLINTNEXTLINE(cppcoreguidelines-avoid-reference-coroutine-parameters): watched in place, and read before the wait
template <class T, std::predicate<const T &> F> Task<bool> until(const Published<T> &published, F isWanted)
{
    const Promise<> reached;
    const Observation watch = published.observe([&](const T &value) {
        if (std::invoke(isWanted, value))
            reached.finish();
    });
    co_return co_await reached.unlessCancelled();
}
