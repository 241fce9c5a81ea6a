/*
 * Moves locations and the replies about them to and from JSON, and composes the name under which a
 * location is shown.
 */
#include "TAVICore/catalogue/VPNLocation.h"

#include "Platform/json/Json.h"

JSON_FIELDS(VPNLocationServer, id, hostname, protocol, port)
JSON_FIELDS(VPNLocation::MinVersion, ios, macos, android)
JSON_FIELDS(VPNLocationBrief, city, countryCode)
JSON_FIELDS(VPNLocationSelectResponse, success, location, needsReconnect)

void VPNLocation::fields(JsonFields &json)
{
    json(NAMED(group, city, country, countryCode, flag));
    json(NAMED(continent, continentCode, continentName, continentNameLang, continentOrder));
    json.defaulted(NAMED(isActive, isHealthy, protocols, serverIds));
    json(NAMED(isAssigned, latencyMs, servers, isSelectable, unselectableReason, unselectableIsNodeState));
    // What only explains a location never costs it.
    json.lenient(NAMED(minVersion, unselectableText, unselectableTextLang, badges, badgeTexts, badgeTextsLang,
                       badgeTextLangs, state, stateText, stateTextLang));
}

void VPNLocationsResponse::fields(JsonFields &json)
{
    json(NAMED(success, selectedLocationId, defaultLocationId, selectedGroup, defaultGroup, locationsVersion));
    // A malformed location costs only itself, and the count tells how many were lost.
    const auto dropped = json.lenientEntries(NAMED(locations));
    // Writing must leave the count alone, as it describes the reply that was read.
    if (json.isReading())
        droppedLocationCount = dropped;
}

QString VPNLocation::displayName() const
{
    // Empty parts go before the join, so a location without a city gives "Japan" and not ",
    // Japan".
    QStringList parts{city, country};
    parts.removeAll({});
    return parts.join(", ");
}
