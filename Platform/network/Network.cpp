#include "Platform/network/Network.h"

#include "Platform/network/SystemNetwork.h"
#include "Platform/world/World.h"

Network &Network::shared()
{
    return World::shared<Network, SystemNetwork>();
}

QString Network::interfaceFor(Route route) const
{
    return route == Route::System || path->interfaces.isEmpty() ? QString() : path->interfaces.first().name;
}
