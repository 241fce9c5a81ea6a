/*
 * Routes values by name to queued observers, with a separate list for each name.
 */
#include "Platform/values/Notifications.h"

#include "Platform/world/World.h"

Notifications &Notifications::shared()
{
    return World::shared<Notifications>();
}

void Notifications::post(const QString &name, const QVariantMap &values)
{
    // Looked up without operator[], which would add an entry for a name nobody observes.
    const auto found = observers_.constFind(name);
    if (found != observers_.constEnd())
        found->call(values);
}

Observation Notifications::observe(const QString &name, std::function<void(const QVariantMap &)> observer)
{
    return Observation(observers_[name].add(std::move(observer)));
}
