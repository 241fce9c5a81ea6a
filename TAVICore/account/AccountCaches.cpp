#include "TAVICore/account/AccountCaches.h"

#include "Platform/defaults/Defaults.h"
#include "Platform/json/Json.h"
#include "Platform/values/Messages.h"
#include "TAVICore/account/Devices.h"
#include "TAVICore/account/UserProfile.h"

static constexpr auto profileKey = "tavi.cached_user_profile_v1";
static constexpr auto roleKey = "tavi.cached_user_role";
static constexpr auto deviceRowKey = "tavi.current_device_row_id_v1";
static constexpr auto devicesKey = "tavi.cached_user_devices_v1";

void UserProfileCache::save(const APIUserProfile &profile)
{
    Defaults::standard().set(profileKey, encode(profile));
}

std::optional<APIUserProfile> UserProfileCache::load()
{
    return tryDecode<APIUserProfile>(Defaults::standard().get(profileKey, QByteArray()));
}

void UserProfileCache::clear()
{
    Defaults::standard().remove(profileKey);
}

std::optional<QString> UserRoleCache::currentRole()
{
    return Defaults::standard().get<QString>(roleKey);
}

bool UserRoleCache::isAdmin()
{
    return currentRole() == "admin";
}

void UserRoleCache::update(const APIUserProfile &profile)
{
    if (profile.role && !profile.role->isEmpty())
        Defaults::standard().set(roleKey, *profile.role);
}

void UserRoleCache::clear()
{
    Defaults::standard().remove(roleKey);
}

void CurrentDeviceRow::save(qint64 row)
{
    Defaults::standard().set(deviceRowKey, row);
    post(WasSaved{});
}

std::optional<QString> CurrentDeviceRow::load()
{
    const auto row = Defaults::standard().get<qint64>(deviceRowKey, 0);
    return row > 0 ? std::optional(QString::number(row)) : std::nullopt;
}

void CurrentDeviceRow::clear()
{
    Defaults::standard().remove(deviceRowKey);
}

void UserDevicesCache::save(const QList<APIDeviceInfo> &devices)
{
    Defaults::standard().set(devicesKey, encode(devices));
}

QList<APIDeviceInfo> UserDevicesCache::load()
{
    return tryDecode<QList<APIDeviceInfo>>(Defaults::standard().get(devicesKey, QByteArray()))
        .value_or(QList<APIDeviceInfo>());
}

void UserDevicesCache::clear()
{
    Defaults::standard().remove(devicesKey);
}
