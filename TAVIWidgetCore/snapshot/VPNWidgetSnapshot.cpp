#include "TAVIWidgetCore/snapshot/VPNWidgetSnapshot.h"

#include "Platform/files/Files.h"
#include "Platform/json/Json.h"
#include "TAVICore/brand/AppGroup.h"

static std::optional<QString> file()
{
    return AppGroup::file("vpn-widget-snapshot.json");
}

void VPNWidgetSnapshot::fields(JsonFields &json)
{
    json(NAMED(isVPNConnected, geo));
    inWholeSeconds(json, NAMED(fetchedAt));
    json.defaulted(NAMED(isConnecting));
}

std::optional<VPNWidgetSnapshot> VPNWidgetSnapshot::load()
{
    const auto path = file();
    const auto text = path ? Files::read(*path) : std::nullopt;
    return text ? tryDecode<VPNWidgetSnapshot>(*text, JsonDates::UtcText) : std::nullopt;
}

bool VPNWidgetSnapshot::exists()
{
    const auto path = file();
    return path && Files::modified(*path);
}

void VPNWidgetSnapshot::save() const
{
    if (const auto path = file())
        Files::replace(*path, encode(*this, JsonDates::UtcText));
}

void VPNWidgetSnapshot::clear()
{
    if (const auto path = file())
        Files::remove(*path);
}
