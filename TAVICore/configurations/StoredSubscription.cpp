/*
 * Maps a source to JSON, strict about id and url, lenient elsewhere.
 */
#include "TAVICore/configurations/StoredSubscription.h"

#include "Platform/json/JsonFields.h"

void StoredSubscription::fields(JsonFields &json)
{
    json(NAMED(id, url));
    json.lenient(NAMED(name, isProtected, enabled, lastUpdated, configStrings, isBundled));
}
