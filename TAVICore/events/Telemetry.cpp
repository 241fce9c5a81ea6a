/*
 * screen() reports a view when the name differs from the last one, which starts as "launch";
 * sessionEnd() sends that last name as its detail.
 */
#include "TAVICore/events/Telemetry.h"

#include "Platform/world/World.h"
#include "TAVICore/events/ClientEventQueue.h"

Telemetry &Telemetry::shared()
{
    return World::shared<Telemetry>();
}

void Telemetry::screen(const QString &name)
{
    if (std::exchange(shared().current_, name) != name)
        ClientEventQueue::shared().track({.event = "screen_view", .context = {{"screen", name}}});
}

void Telemetry::sessionEnd()
{
    ClientEventQueue::shared().track({.event = "session_end", .detail = shared().current_});
}
