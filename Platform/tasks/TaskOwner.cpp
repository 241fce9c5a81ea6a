#include "Platform/tasks/TaskOwner.h"

namespace {
std::vector<TaskOwner *> owners;
}

TaskOwner::TaskOwner() : tasks_(std::make_shared<std::list<std::shared_ptr<tasks::TaskState>>>())
{
    owners.push_back(this);
}

TaskOwner::TaskOwner(tasks::TaskState &holder) : TaskOwner()
{
    holder_ = holder.self();
}

TaskOwner::~TaskOwner()
{
    endAll();
    std::erase(owners, this);
}

void TaskOwner::take(std::shared_ptr<tasks::TaskState> task)
{
    const bool isAwaitedOnTheSpot = task && task->hasBegun() && task->owners.empty();
    if (!task || task->isDone() || isAwaitedOnTheSpot || task->owners.contains(tasks_.get()))
        return;
    const auto place = tasks_->insert(tasks_->end(), task);
    task->holder = holder_;
    task->owners[tasks_.get()] = [tasks = tasks_.get(), place] { tasks->erase(place); };
    task->start();
}

void TaskOwner::cancelAll()
{
    for (const auto &task : *tasks_)
        task->cancel();
}

void TaskOwner::endAll()
{
    const auto tasks = tasks_;
    while (!tasks->empty()) {
        const auto task = tasks->back();
        tasks->pop_back();
        task->owners.erase(tasks.get());
        if (task->owners.empty())
            task->abandon();
    }
}

void TaskOwner::endEverything()
{
    const auto isBusy = [](const TaskOwner *owner) { return !owner->tasks_->empty(); };
    // Searched anew each time: what a task held may have been an owner, or start another task.
    for (auto all = std::views::reverse(owners);;) {
        const auto busy = std::ranges::find_if(all, isBusy);
        if (busy == all.end())
            return;
        (*busy)->endAll();
    }
}

TaskOwner &processTasks()
{
    static TaskOwner owner;
    return owner;
}
