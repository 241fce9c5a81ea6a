#include "TAVIONE/connection/config/BackgroundRefresh.h"

#include "Platform/world/World.h"
#include "TAVICore/api/APIClient.h"
#include "TAVIONE/connection/VPNManager.h"
#include "TAVIONE/connection/location/VPNLocationService.h"

BackgroundRefresh &BackgroundRefresh::shared()
{
    return World::shared<BackgroundRefresh>();
}

void BackgroundRefresh::start()
{
    timer_ = Clock::shared().after(600s, [this] { refresh(); });
}

void BackgroundRefresh::refresh()
{
    VPNManager::shared().checkAssignment("background", false);
    auto &locations = VPNLocationService::shared();
    if (APIClient::shared().hasAuthToken() && (locations.isListStale() || locations.isLocationCacheOutdated()))
        tasks_.start(locations.joinOrLoadLocations());
    // The time to the next refresh begins after the check. At a steady beat, every other check would come a moment too
    // early and be skipped.
    start();
}
