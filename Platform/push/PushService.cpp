#include "Platform/push/PushService.h"

#include "Platform/world/World.h"

PushService &PushService::shared()
{
    return World::shared<PushService>();
}

Task<QByteArray> PushService::registerDevice()
{
    throw PushUnsupported();
    co_return {};
}

Observation PushService::observeMessages(Observers<QJsonObject>::Function observer)
{
    return Observation(messages_.add(std::move(observer)));
}

Observation PushService::observeTaps(Observers<QJsonObject>::Function observer)
{
    return Observation(taps_.add(std::move(observer)));
}
