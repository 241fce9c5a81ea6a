/*
 * Turns a device as the service describes it into the row that a list shows, choosing a symbol and
 * wording the time it was last seen.
 */
#include "TAVIONE/devices/DeviceRow.h"

#include "Platform/texts/Wording.h"
#include "Platform/time/Clock.h"
#include "TAVICore/account/AccountCaches.h"
#include "TAVICore/account/Devices.h"

static QString platformSymbol(const APIDeviceInfo &device)
{
    static const QHash<QString, QString> symbols{
        {"ios", "iphone"}, {"iphone", "iphone"}, {"ipad", "ipad"}, {"android", "phone"}};
    // Without a platform the type decides, and an unknown value gets the computer's symbol.
    return symbols.value(device.platform.value_or(device.type).toLower(), "desktopcomputer");
}

static QString lastSeenText(const QString &stamp)
{
    const auto moment = QDateTime::fromString(stamp, Qt::ISODateWithMs);
    // A stamp without a zone parses as local time, which leaves its moment uncertain, so it is
    // shown as it came.
    if (!moment.isValid() || moment.timeSpec() == Qt::LocalTime)
        return stamp;
    // Our clock may be behind the service's, but nothing was last seen in the future.
    const double now = Clock::shared().now();
    return relativeTimeText(std::min(double(moment.toSecsSinceEpoch()), now), now, {}, UnitNames::Full);
}

DeviceRow DeviceRow::of(const APIDeviceInfo &device, bool isRemoving)
{
    return {.id = device.id,
            .name = device.name,
            .symbol = platformSymbol(device),
            .lastSeen = lastSeenText(device.lastActive),
            .isCurrent = CurrentDeviceRow::load() == device.id,
            .isRemoving = isRemoving};
}
