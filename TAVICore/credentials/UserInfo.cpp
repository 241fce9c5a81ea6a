/*
 * Names the members that make up a UserInfo's JSON.
 */
#include "TAVICore/credentials/UserInfo.h"

#include "Platform/json/JsonFields.h"

JSON_FIELDS(UserInfo, id, email, name)
