#include "TAVICore/tunnel/DesiredState.h"

#include "Platform/defaults/Defaults.h"
#include "Platform/files/Files.h"
#include "Platform/world/World.h"
#include "TAVICore/brand/AppGroup.h"

constexpr auto switchedOffKey = "tavi_user_disabled_vpn";
constexpr auto setterKey = "vpnShouldBeConnectedBy";

/// A full disk refuses the defaults but still takes an empty file, whose name then tells the value to the other
/// programs. Once there it counts first and is kept up, since refused defaults may yet be written when they are old.
static QString markOf(const char *key, bool value)
{
    return AppGroup::file(QString(key) + (value ? ".true" : ".false")).value_or(QString());
}

static std::optional<bool> readFlag(const char *key)
{
    for (const bool value : {false, true}) {
        if (QFile::exists(markOf(key, value)))
            return value;
    }
    return AppGroup::defaults().get<bool>(key);
}

static void updateMark(const char *key, bool value)
{
    const auto opposite = markOf(key, !value);
    if (World::shared<DefaultsSuites>().isRefused.get() || QFile::exists(opposite)) {
        Files::replace(markOf(key, value), {});
        Files::remove(opposite);
    }
}

std::optional<bool> DesiredState::get()
{
    return readFlag(key);
}

void DesiredState::set(bool connected, const QString &by)
{
    auto &suite = AppGroup::defaults();
    suite.transaction([&] {
        suite.set(key, connected);
        suite.set(setterKey, by);
    });
    updateMark(key, connected);
}

QString DesiredState::setter()
{
    return AppGroup::defaults().get<QString>(setterKey, "none");
}

bool DesiredState::isSwitchedOff()
{
    return readFlag(switchedOffKey) == true;
}

void DesiredState::setSwitchedOff(bool off)
{
    AppGroup::defaults().set(switchedOffKey, off);
    updateMark(switchedOffKey, off);
}
