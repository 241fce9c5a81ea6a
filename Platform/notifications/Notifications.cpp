#include "Platform/notifications/Notifications.h"

#include "Platform/notifications/BusNotifications.h"
#include "Platform/world/World.h"

Notifications &Notifications::shared()
{
    return World::shared<Notifications, BusNotifications>();
}
