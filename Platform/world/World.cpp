#include "Platform/world/World.h"

#include "Platform/tasks/TaskOwner.h"

namespace {
World *innermost = nullptr;
}

World::World() : outer_(std::exchange(innermost, this)) {}

World::~World()
{
    TaskOwner::endEverything();
    // A closed window that is still to be deleted must not outlive the engine of its markup.
    QCoreApplication::sendPostedEvents(nullptr, QEvent::DeferredDelete);
    while (!services_.empty()) {
        // Kept until it has gone: others may still ask for it from its destructor.
        auto [type, service] = std::move(services_.back());
        services_.pop_back();
        service.reset();
        byType_.erase(type);
    }
    // What their destructors have started would run in the next world.
    TaskOwner::endEverything();
    innermost = outer_;
}

World &World::current()
{
    if (!innermost)
        qFatal("A service was asked for outside of any World: main() opens one");
    return *innermost;
}

void *World::find(std::type_index type) const
{
    const auto found = byType_.find(type);
    return found == byType_.end() ? nullptr : found->second;
}

void World::keep(std::type_index type, std::shared_ptr<void> service)
{
    if (!byType_.emplace(type, service.get()).second)
        qFatal("The service %s was made twice: its constructor asks for itself", type.name());
    services_.emplace_back(type, std::move(service));
}
