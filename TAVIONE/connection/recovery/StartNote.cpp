#include "TAVIONE/connection/recovery/StartNote.h"

#include "Platform/defaults/Defaults.h"
#include "Platform/time/Clock.h"
#include "TAVICore/brand/AppGroup.h"

/// The key is older than the notes of connects that change no location.
static constexpr auto key = "vpnLocationSwitchInFlightAt";

StartNote::StartNote()
{
    AppGroup::defaults().set(key, Clock::shared().now());
}

StartNote::~StartNote()
{
    AppGroup::defaults().remove(key);
}

bool StartNote::takeLeftover()
{
    const auto age = Clock::shared().ageOf(AppGroup::defaults().get<double>(key));
    AppGroup::defaults().remove(key);
    return age && *age < 10min;
}
