#include "TAVICore/protection/SafariContentRules.h"

#include "Platform/json/Json.h"

JSON_FIELDS(SafariContentRules::Rule, d, k, c)
JSON_FIELDS(SafariContentRules::Payload, version, rules)
