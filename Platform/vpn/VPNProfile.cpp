#include "Platform/vpn/VPNProfile.h"

#include "Platform/json/Json.h"

void VPNSettings::fields(JsonFields &json)
{
    json.defaulted(
        NAMED(name, serverAddress, provider, configuration, isEnabled, isOnDemandEnabled, excludeLocalNetworks));
}

QJsonObject VPNProfile::changes() const
{
    const auto stored = toJson(stored_).toObject();
    auto changed = toJson<VPNSettings>(*this).toObject();
    for (auto field = stored.begin(); field != stored.end(); ++field) {
        if (changed.value(field.key()) == field.value())
            changed.remove(field.key());
    }
    return changed;
}
