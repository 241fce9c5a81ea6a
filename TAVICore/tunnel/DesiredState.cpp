#include "TAVICore/tunnel/DesiredState.h"

#include "Platform/defaults/Defaults.h"
#include "TAVICore/brand/AppGroup.h"

constexpr auto switchedOffKey = "tavi_user_disabled_vpn";
constexpr auto setterKey = "vpnShouldBeConnectedBy";

std::optional<bool> DesiredState::get()
{
    return AppGroup::defaults().get<bool>(key);
}

void DesiredState::set(bool connected, const QString &by)
{
    auto &suite = AppGroup::defaults();
    suite.transaction([&] {
        suite.set(key, connected);
        suite.set(setterKey, by);
    });
}

QString DesiredState::setter()
{
    return AppGroup::defaults().get<QString>(setterKey, "none");
}

bool DesiredState::isSwitchedOff()
{
    return AppGroup::defaults().get(switchedOffKey, false);
}

void DesiredState::setSwitchedOff(bool off)
{
    AppGroup::defaults().set(switchedOffKey, off);
}
