#include "Platform/tasks/TaskState.h"

#include "Platform/tasks/Loop.h"
#include "Platform/tasks/TaskErrors.h"

namespace tasks {

namespace {

/// The coroutines on the stack; more than one only where one of them runs a loop of its own.
std::vector<TaskState *> stack;
/// Those to step as soon as the running one waits, the last one first.
std::vector<std::weak_ptr<Awaited>> next;

std::shared_ptr<TaskState> lock(const std::weak_ptr<Awaited> &state)
{
    return std::static_pointer_cast<TaskState>(state.lock());
}

} // namespace

Awaited::~Awaited() = default;

void Awaited::end(std::exception_ptr error, Wake wake)
{
    done_ = true;
    error_ = std::move(error);
    for (auto *wait : std::exchange(waits_, {}) | std::views::reverse)
        wait->who_->wake(wake);
}

TaskState::~TaskState()
{
    if (frame)
        frame.destroy();
    if (error() && !observed_ && begun_)
        logUnseenError(error());
}

void TaskState::start()
{
    if (std::exchange(begun_, true))
        return;
    Loop::later([weak = weak_from_this()] {
        if (auto state = lock(weak))
            state->step();
    });
}

void TaskState::cancel()
{
    if (isDone() || std::exchange(cancelled_, true))
        return;
    if (at_)
        at_->cancelled();
}

void TaskState::wake(Wake when)
{
    if (!std::exchange(at_, nullptr))
        return;
    if (when == Wake::Now && !stack.empty()) {
        next.push_back(weak_from_this());
        return;
    }
    Loop::later([weak = weak_from_this()] {
        if (auto state = lock(weak))
            state->step();
    });
}

/// Runs the coroutine to its next wait, then those that this made ready.
void TaskState::step()
{
    const auto waitingBefore = next.size();
    auto state = std::static_pointer_cast<TaskState>(shared_from_this());
    stack.push_back(nullptr);
    while (state) {
        if (state->frame) {
            stack.back() = state.get();
            if (!state->abandoned_)
                state->frame.resume();
            stack.back() = nullptr;
            if (state->abandoned_ || state->frame.done())
                state->finish();
        }
        state.reset();
        while (!state && next.size() > waitingBefore) {
            state = lock(next.back());
            next.pop_back();
        }
    }
    stack.pop_back();
}

void TaskState::finish()
{
    std::exchange(frame, {}).destroy();
    if (auto ended = std::exchange(onEnd, {}))
        ended();
    end(abandoned_ ? std::make_exception_ptr(TaskEnded()) : thrown, Wake::Now);
}

void TaskState::abandon()
{
    if (isDone() || abandoned_)
        return;
    observed_ = true;
    onEnd = {};
    if (!isOnStack()) {
        abandoned_ = true;
        finish();
        return;
    }
    // A coroutine has ended its own owner. It is still on the stack, and so are the closures of those
    // that wait for it: each of them ends, without another line, when the one it waits for has ended.
    for (auto *task : stack) {
        if (!isAtOrAbove(task))
            continue;
        for (; task != this; task = task->begunBy_->who_)
            task->abandoned_ = task->observed_ = true;
    }
    abandoned_ = true;
}

bool TaskState::isOnStack() const
{
    return std::ranges::any_of(stack, [this](const auto *task) { return isAtOrAbove(task); });
}

/// Whether this is the given task, or waits for it, or for one that does.
bool TaskState::isAtOrAbove(const TaskState *task) const
{
    while (task && task != this)
        task = task->begunBy_ ? task->begunBy_->who_ : nullptr;
    return task;
}

Wait::Wait(std::shared_ptr<Awaited> target, OnCancel onCancel)
    : target_(std::move(target)), targetTask_(dynamic_cast<TaskState *>(target_.get())), onCancel_(onCancel)
{
}

Wait::~Wait()
{
    std::erase(target_->waits_, this);
    if (targetTask_ && targetTask_->begunBy_ == this)
        targetTask_->begunBy_ = nullptr;
    if (who_ && who_->at_ == this)
        who_->at_ = nullptr;
}

bool Wait::suspend(TaskState &who)
{
    if (targetTask_)
        targetTask_->observed_ = true;
    if (target_->done_)
        return false;
    who_ = &who;
    if (targetTask_ && !std::exchange(targetTask_->begun_, true)) {
        targetTask_->begunBy_ = this;
        targetTask_->cancelled_ |= who.cancelled_;
        next.push_back(targetTask_->weak_from_this());
    } else if (who.cancelled_ && onCancel_ == OnCancel::WakeUp) {
        cutShort_ = true;
        return false;
    }
    who.at_ = this;
    target_->waits_.push_back(this);
    return true;
}

void Wait::cancelled()
{
    if (targetTask_ && targetTask_->begunBy_ == this) {
        targetTask_->cancel();
    } else if (onCancel_ == OnCancel::WakeUp) {
        cutShort_ = true;
        std::erase(target_->waits_, this);
        who_->wake(Awaited::Wake::Later);
    }
}

} // namespace tasks
