#include "StatusWidget/timeline/WidgetState.h"

std::optional<Seconds> ageOf(const VPNWidgetSnapshot &snapshot)
{
    return Clock::shared().ageOf(snapshot.fetchedAt.toSecsSinceEpoch());
}

WidgetState stateOf(const std::optional<VPNWidgetSnapshot> &snapshot)
{
    if (snapshot && snapshot->isVPNConnected)
        return WidgetState::connected;
    if (snapshot && snapshot->isConnecting && ageOf(*snapshot).value_or(connectingLifetime) < connectingLifetime)
        return WidgetState::connecting;
    return WidgetState::disconnected;
}

void saveIfSignedIn(const VPNWidgetSnapshot &snapshot)
{
    if (VPNWidgetSnapshot::exists())
        snapshot.save();
}
