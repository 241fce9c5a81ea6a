#pragma once

#include "Platform/tasks/Task.h"

/// A value that a callback delivers and coroutines wait for. The first delivery counts; one that comes
/// after the waiting coroutine has gone is harmless. Copies are handles on the same promise.
///
///     Promise<int> answer;
///     ask([answer](int value) { answer.finish(value); });
///     int value = co_await answer;
template <class T = void> class Promise {
    class State : public tasks::Awaited, public tasks::Value<T> {
    public:
        void finish(std::exception_ptr error) { end(std::move(error)); }
    };

public:
    template <class... U> void finish(U &&...value) const
    {
        if (state_->isDone())
            return;
        if constexpr (!std::is_void_v<T>)
            state_->value.emplace(std::forward<U>(value)...);
        state_->finish(nullptr);
    }
    template <class E> void fail(E error) const { failWith(std::make_exception_ptr(std::move(error))); }
    void failWith(std::exception_ptr error) const
    {
        if (!state_->isDone())
            state_->finish(std::move(error));
    }
    bool isDone() const { return state_->isDone(); }

    /// Waits for the value; throws the error, or TaskCancelled when the waiting task is cancelled.
    auto operator co_await() const { return ValueWait(state_); }
    /// Waits likewise, but answers nothing (or false) when the waiting task is cancelled.
    auto unlessCancelled() const { return QuietWait(state_); }

private:
    class WaitBase : public tasks::Wait {
    public:
        explicit WaitBase(std::shared_ptr<State> state) : Wait(state, OnCancel::WakeUp), state_(std::move(state)) {}
        bool await_ready() const { return false; }
        template <class P> bool await_suspend(std::coroutine_handle<P> who)
        {
            return this->suspend(*who.promise().state);
        }

    protected:
        T get() const
        {
            if (state_->error())
                std::rethrow_exception(state_->error());
            return state_->get();
        }

    private:
        std::shared_ptr<State> state_;
    };

    class ValueWait : public WaitBase {
    public:
        using WaitBase::WaitBase;
        T await_resume() const
        {
            if (this->wasCutShort())
                throw TaskCancelled();
            return this->get();
        }
    };

    class QuietWait : public WaitBase {
    public:
        using WaitBase::WaitBase;
        auto await_resume() const
        {
            if constexpr (std::is_void_v<T>) {
                if (!this->wasCutShort())
                    this->get();
                return !this->wasCutShort();
            } else {
                return this->wasCutShort() ? std::optional<T>() : std::optional<T>(this->get());
            }
        }
    };

    std::shared_ptr<State> state_ = std::make_shared<State>();
};
