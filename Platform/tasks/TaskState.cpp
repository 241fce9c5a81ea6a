#include "Platform/tasks/TaskState.h"

#include "Platform/tasks/Loop.h"
#include "Platform/tasks/TaskErrors.h"

namespace tasks {

namespace {

/// The tasks on the stack; more than one only where one of them runs a loop of its own.
std::vector<TaskState *> stack;
/// The waits for a task that another wait has begun.
std::vector<const Wait *> laterWaits;

} // namespace

Awaited::~Awaited() = default;

void Awaited::end(std::exception_ptr error)
{
    done_ = true;
    error_ = std::move(error);
    for (auto *wait : std::exchange(waits_, {}))
        wait->wake();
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
    if (!std::exchange(begun_, true))
        stepLater();
}

void TaskState::cancel()
{
    if (isDone() || std::exchange(cancelled_, true))
        return;
    if (at_)
        at_->cancelled();
}

void TaskState::stepLater()
{
    Loop::later([weak = weak_from_this()] {
        if (const auto state = weak.lock())
            static_cast<TaskState &>(*state).step();
    });
}

/// Runs the coroutine to its next wait, then those that it calls or returns to.
void TaskState::step()
{
    stack.push_back(nullptr);
    for (auto state = self(); state; state = std::exchange(state->next_, nullptr)) {
        if (!state->frame)
            break;
        stack.back() = state.get();
        if (!state->abandoned_)
            state->frame.resume();
        if (state->abandoned_ || state->frame.done())
            state->finish();
        stack.back() = nullptr;
    }
    stack.pop_back();
}

void TaskState::finish()
{
    for (const auto &[owner, ended] : std::exchange(owners, {}))
        ended();
    auto error = abandoned_ ? std::make_exception_ptr(TaskEnded()) : thrown;
    // May destroy the owner of this task, or of one that waits for it.
    std::exchange(frame, nullptr).destroy();
    auto *const next = above();
    next_ = next && (begunBy_ || next->abandoned_) ? next->self() : nullptr;
    if (next_)
        next_->at_ = nullptr;
    end(std::move(error));
    kept_ = nullptr;
}

void TaskState::abandon()
{
    if (isDone() || abandoned_)
        return;
    // What a task outside of this one waits for too goes on without it, and so does all that it has called.
    const auto endsWithThis = [this](const TaskState *task) {
        const auto isFromOutside = [&](const Wait *wait) {
            return wait->targetTask_ == task && !isAtOrAbove(wait->who_);
        };
        while (task && task != this && std::ranges::none_of(laterWaits, isFromOutside))
            task = task->above();
        return task == this;
    };
    // A coroutine may end its own owner. It is still on the stack then, and so are the closures of those
    // that wait for it: each of them ends, without another line, when the one it waits for has ended.
    for (auto *task : stack) {
        if (!endsWithThis(task))
            continue;
        for (; task != this; task = task->above())
            task->abandoned_ = task->observed_ = true;
        kept_ = self();
    }
    abandoned_ = observed_ = true;
    if (!kept_)
        finish();
}

/// The task that has begun this one and waits for it, on the spot or beside others.
TaskState *TaskState::above() const
{
    return begunBy_ ? begunBy_->who_ : holder.lock().get();
}

/// Whether this is the given task, or waits for it, or for one that does.
bool TaskState::isAtOrAbove(const TaskState *task) const
{
    while (task && task != this)
        task = task->above();
    return task;
}

Wait::Wait(std::shared_ptr<Awaited> target, OnCancel onCancel)
    : target_(std::move(target)), targetTask_(dynamic_cast<TaskState *>(target_.get())), onCancel_(onCancel)
{
}

Wait::~Wait()
{
    std::erase(laterWaits, this);
    if (target_)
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
    if (!target_ || target_->done_)
        return false;
    // It ends here, and could not run what it began.
    if (who.abandoned_)
        return true;
    who_ = &who;
    if (targetTask_ && !std::exchange(targetTask_->begun_, true)) {
        targetTask_->begunBy_ = this;
        targetTask_->cancelled_ |= who.cancelled_;
        who.next_ = targetTask_->self();
    } else if (who.cancelled_ && onCancel_ == OnCancel::WakeUp) {
        // It goes on in a later turn, or a task that polls would keep the loop to itself.
        cutShort_ = true;
        who.stepLater();
        return true;
    }
    if (targetTask_ && targetTask_->begunBy_ && targetTask_->begunBy_ != this)
        laterWaits.push_back(this);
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
        wake();
    }
}

void Wait::wake()
{
    if (std::exchange(who_->at_, nullptr))
        who_->stepLater();
}

} // namespace tasks
