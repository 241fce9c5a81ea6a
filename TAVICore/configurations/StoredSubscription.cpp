#include "TAVICore/configurations/StoredSubscription.h"

#include "Platform/json/JsonFields.h"

JSON_FIELDS(StoredSubscription, id, name, url, isProtected, enabled, lastUpdated, configStrings, isBundled)
