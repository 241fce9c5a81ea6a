#include "TAVIWidgetCore/lookup/GeoProvider.h"

#include "Platform/defaults/Defaults.h"
#include "Platform/json/Json.h"
#include "TAVICore/brand/AppGroup.h"
#include "TAVICore/network/LookupClient.h"

JSON_FIELDS(GeoProvider::ParsingMap, ipPath, countryCodePath, countryNamePath, cityPath, regionPath, ispPath, asnPath,
            ipv6Path)
JSON_FIELDS(GeoProvider, id, name, urlTemplate, parsing, priority, isEnabled)

static constexpr auto allowedKey = "tavi.widget.mayLookUp";

static GeoProvider provider(int role, const QString &path, const GeoProvider::ParsingMap &parsing)
{
    const auto url = LookupClient::url("https", "WidgetGeoHosts", role, path);
    return {hostOf(url), hostOf(url),     url,
            parsing,     10 * (role + 1), !url.isEmpty() && AppGroup::defaults().get(allowedKey, false)};
}

void GeoProvider::allow()
{
    AppGroup::defaults().set(allowedKey, true);
}

QList<GeoProvider> GeoProvider::bundled()
{
    return {
        provider(0, "/geoip", {"ip", "country_code", "country", "city", "region", "organization", "asn"}),
        provider(1, "/json/", {"ip", "country_code", "country_name", "city", "region", "org", "asn"}),
        provider(2, "/api/json", {"ipAddress", "countryCode", "countryName", "cityName", "regionName"}),
    };
}

bool GeoProvider::isAnyEnabled()
{
    return std::ranges::any_of(bundled(), &GeoProvider::isEnabled);
}
