#include "TAVIONE/connection/VPNManager.h"

#include "Platform/world/World.h"

VPNManager &VPNManager::shared()
{
    return World::shared<VPNManager>();
}

void VPNManager::disconnect(bool)
{
    status = {VPNStatus::disconnected};
}
