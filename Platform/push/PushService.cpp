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
    return Observation(observers_.add(std::move(observer)));
}
