#include "TAVICore/tunnel/DesiredState.h"

#include "Platform/defaults/Defaults.h"
#include "Platform/world/World.h"
#include "TAVICore/brand/AppGroup.h"

constexpr auto switchedOffKey = "tavi_user_disabled_vpn";
constexpr auto setterKey = "vpnShouldBeConnectedBy";
constexpr auto unstoredWishOption = "unstoredWish";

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

bool DesiredState::isStored()
{
    return !World::shared<DefaultsSuites>().isRefused.get();
}

QMap<QString, QString> DesiredState::startOptions()
{
    return isStored() ? QMap<QString, QString>() : QMap<QString, QString>{{unstoredWishOption, "on"}};
}

bool DesiredState::forbids(const QMap<QString, QString> &options)
{
    return get() == false && !options.contains(unstoredWishOption);
}

bool DesiredState::isSwitchedOff()
{
    return AppGroup::defaults().get(switchedOffKey, false);
}

void DesiredState::setSwitchedOff(bool off)
{
    AppGroup::defaults().set(switchedOffKey, off);
}
