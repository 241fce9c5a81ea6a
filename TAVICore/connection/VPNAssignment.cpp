#include "TAVICore/connection/VPNAssignment.h"

#include "Platform/json/Json.h"

JSON_FIELDS(VPNAssignment, group, location, countryCode, flag, assignedBy)
JSON_FIELDS(VPNLocationChanged, group, location, countryCode, flag, reason)
