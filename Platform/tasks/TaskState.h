#pragma once

/// What stands behind Task and Promise: who waits for whom, and which coroutine runs next. Nobody
/// but Task.h and Promise.h uses this directly.
namespace tasks {

class TaskState;
class Wait;

/// Something that ends once, with or without an error, and that coroutines wait for.
class Awaited : public std::enable_shared_from_this<Awaited> {
public:
    virtual ~Awaited();

    bool isDone() const { return done_; }
    std::exception_ptr error() const { return error_; }

protected:
    /// Whoever waits goes on in a later turn of the loop, in the order in which they came.
    void end(std::exception_ptr error);

private:
    friend class Wait;
    bool done_ = false;
    std::exception_ptr error_;
    std::vector<Wait *> waits_;
};

/// One coroutine, from its first line to its end.
class TaskState : public Awaited {
public:
    ~TaskState() override;

    void cancel();
    bool isCancelled() const { return cancelled_; }
    bool hasBegun() const { return begun_; }
    /// The error, which from now on somebody has seen.
    std::exception_ptr takeNotice()
    {
        observed_ = true;
        return error();
    }

    /// Queues the first step for a later turn of the loop.
    void start();
    /// Ends without another step: what the coroutine held is released, whoever waits gets TaskEnded.
    void abandon();

    std::coroutine_handle<> frame;
    std::exception_ptr thrown;
    /// The owners of a started task, each with what it does when the task has ended.
    std::map<const void *, std::function<void()>> owners;
    /// The task in whose frame the owner of this one lives.
    std::weak_ptr<TaskState> holder;

    std::shared_ptr<TaskState> self() { return std::static_pointer_cast<TaskState>(shared_from_this()); }

private:
    friend class Wait;
    void stepLater();
    void step();
    void finish();
    TaskState *above() const;
    bool isAtOrAbove(const TaskState *task) const;

    bool begun_ = false;
    bool cancelled_ = false;
    bool abandoned_ = false;
    bool observed_ = false;
    /// Where the coroutine stands at the moment, if it waits.
    Wait *at_ = nullptr;
    /// The wait that began this task, and whose cancellation therefore reaches it.
    Wait *begunBy_ = nullptr;
    /// The task to run on the spot when this one has stopped: one that it awaits, or that awaited it.
    std::shared_ptr<TaskState> next_;
    /// Keeps an abandoned task until what it had called has returned.
    std::shared_ptr<TaskState> kept_;
};

/// One coroutine's stay at one `co_await`. Lives in its frame, and so ends with it.
class Wait {
public:
    enum class OnCancel { WakeUp, StayOn };

    /// Without a target there is nothing to wait for.
    Wait(std::shared_ptr<Awaited> target, OnCancel onCancel);
    Wait(const Wait &) = delete;
    ~Wait();

    /// False when there is nothing to wait for.
    bool suspend(TaskState &who);
    /// Whether the wait was cut short by the cancellation of the one who waits.
    bool wasCutShort() const { return cutShort_; }

private:
    friend class Awaited;
    friend class TaskState;
    void cancelled();
    void wake();

    std::shared_ptr<Awaited> target_;
    TaskState *targetTask_;
    TaskState *who_ = nullptr;
    OnCancel onCancel_;
    bool cutShort_ = false;
};

} // namespace tasks
