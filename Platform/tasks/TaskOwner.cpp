#include "Platform/tasks/TaskOwner.h"

namespace {
std::vector<TaskOwner *> owners;
}

TaskOwner::TaskOwner()
{
    owners.push_back(this);
}

TaskOwner::~TaskOwner()
{
    endAll();
    std::erase(owners, this);
}

void TaskOwner::take(std::shared_ptr<tasks::TaskState> task)
{
    if (task->hasBegun() || task->isDone())
        return;
    const auto place = tasks_.insert(tasks_.end(), task);
    task->onEnd = [this, place] { tasks_.erase(place); };
    task->start();
}

void TaskOwner::cancelAll()
{
    for (const auto &task : std::list(tasks_))
        task->cancel();
}

void TaskOwner::endAll()
{
    while (!tasks_.empty()) {
        const auto task = tasks_.back();
        tasks_.pop_back();
        task->abandon();
    }
}

void TaskOwner::endEverything()
{
    for (auto *owner : std::vector(owners) | std::views::reverse) {
        if (std::ranges::find(owners, owner) != owners.end())
            owner->endAll();
    }
}

TaskOwner &processTasks()
{
    static TaskOwner owner;
    return owner;
}
