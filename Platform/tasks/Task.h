#pragma once

#include "Platform/tasks/TaskErrors.h"
#include "Platform/tasks/TaskState.h"

/// Waiting, written with coroutines. A function that returns Task<T> runs when it is awaited:
///
///     Task<Profile> load(QString id) { co_return parse(co_await session.get(id)); }
///
/// - Arguments are taken by value: the caller may be gone before the coroutine goes on.
/// - A task that nobody awaits is started by its owner (TaskOwner), and ends quietly with it.
/// - cancel() sets a flag and wakes what the task waits for: sleep() says that it was cut short, other
///   waits throw. It reaches a task awaited on the spot, not one that was started on its own.
/// - Several may await one task; each gets a copy of its result, or its exception.
template <class T = void> class [[nodiscard]] Task;

namespace tasks {

template <class T> struct Value {
    std::optional<T> value;
    T get() const { return *value; }
};

template <> struct Value<void> {
    void get() const {}
};

template <class T> class StateOf : public TaskState, public Value<T> {};

template <class T> struct ReturnOf {
    template <class U = T> void return_value(U &&value)
    {
        static_cast<StateOf<T> &>(*state).value.emplace(std::forward<U>(value));
    }
    TaskState *state = nullptr;
};

template <> struct ReturnOf<void> {
    void return_void() {}
    TaskState *state = nullptr;
};

template <class T> struct PromiseOf : ReturnOf<T> {
    Task<T> get_return_object();
    std::suspend_always initial_suspend() noexcept { return {}; }
    std::suspend_always final_suspend() noexcept { return {}; }
    void unhandled_exception() { this->state->thrown = std::current_exception(); }
};

template <class T> T resultOf(StateOf<T> *state)
{
    if (!state) {
        if constexpr (std::is_void_v<T>)
            return;
        throw TaskEnded();
    }
    if (const auto error = state->takeNotice())
        std::rethrow_exception(error);
    return state->get();
}

/// Waits for the result; throws the task's exception, or TaskCancelled.
template <class T> class ResultWait : public Wait {
public:
    explicit ResultWait(std::shared_ptr<StateOf<T>> state) : Wait(state, OnCancel::WakeUp), state_(std::move(state)) {}
    bool await_ready() const { return false; }
    template <class P> bool await_suspend(std::coroutine_handle<P> who) { return suspend(*who.promise().state); }
    T await_resume() const
    {
        if (wasCutShort())
            throw TaskCancelled();
        return resultOf(state_.get());
    }

private:
    std::shared_ptr<StateOf<T>> state_;
};

/// Waits for the end alone, whatever comes.
class EndWait : public Wait {
public:
    explicit EndWait(std::shared_ptr<Awaited> target) : Wait(std::move(target), OnCancel::StayOn) {}
    bool await_ready() const { return false; }
    template <class P> bool await_suspend(std::coroutine_handle<P> who) { return suspend(*who.promise().state); }
    void await_resume() const {}
};

template <class F> using TaskOf = std::invoke_result_t<F>;

template <class F>
concept TaskFunction = requires(F &function) { typename TaskOf<F>::ResultType; };

} // namespace tasks

template <class T> class [[nodiscard]] Task {
public:
    using ResultType = T;
    using promise_type = tasks::PromiseOf<T>;

    /// No task at all: nothing runs, cancelling is harmless, and a wait for it ends at once; with TaskEnded where a
    /// result is expected.
    Task() = default;
    explicit Task(std::shared_ptr<tasks::StateOf<T>> state) : state_(std::move(state)) {}

    void cancel() const
    {
        if (state_)
            state_->cancel();
    }
    bool isRunning() const { return state_ && state_->hasBegun() && !state_->isDone(); }
    bool isDone() const { return state_ && state_->isDone(); }

    tasks::ResultWait<T> operator co_await() const { return tasks::ResultWait<T>(state_); }
    /// Waits until the task is over, and neither throws nor is cut short.
    tasks::EndWait ended() const { return tasks::EndWait(state_); }

    /// The result of a task that is done, or its exception.
    T result() const { return tasks::resultOf(state_.get()); }

    const std::shared_ptr<tasks::StateOf<T>> &state() const { return state_; }

private:
    std::shared_ptr<tasks::StateOf<T>> state_;
};

template <class T> Task<T> tasks::PromiseOf<T>::get_return_object()
{
    auto state = std::make_shared<StateOf<T>>();
    state->frame = std::coroutine_handle<PromiseOf>::from_promise(*this);
    this->state = state.get();
    return Task<T>(std::move(state));
}

/// The task that runs: `co_await runningTask()`.
struct runningTask {
    bool await_ready() const { return false; }
    template <class P> bool await_suspend(std::coroutine_handle<P> who)
    {
        state = who.promise().state;
        return false;
    }
    tasks::TaskState &await_resume() const { return *state; }
    tasks::TaskState *state = nullptr;
};

/// Whether the running task was cancelled: `if (co_await isCancelled()) co_return;`
struct isCancelled : runningTask {
    bool await_resume() const { return state->isCancelled(); }
};

namespace tasks {

using Closure = std::unique_ptr<void, void (*)(void *)>;

/// The closure's type is left out, since every coroutine is dear to compile.
template <class T> Task<T> runClosure(Closure closure, Task<T> (*call)(void *))
{
    co_return co_await call(closure.get());
}
extern template Task<> runClosure(Closure, Task<> (*)(void *));

} // namespace tasks

/// Runs a closure that is a coroutine, and keeps what it captured until it has ended.
template <tasks::TaskFunction F> auto runTask(F function)
{
    using T = tasks::TaskOf<F>::ResultType;
    return tasks::runClosure<T>({new F(std::move(function)), [](void *kept) { delete static_cast<F *>(kept); }},
                                [](void *kept) -> Task<T> { return (*static_cast<F *>(kept))(); });
}
