/*
 * Lists the JSON fields of the messaging and call records under the names of their members, so
 * renaming a member here and in the header also changes the key that the service sees.
 */
#include "TAVICore/account/Messaging.h"

#include "Platform/json/Json.h"

JSON_FIELDS(MatrixLoginResponse, success, mxid, homeserverUrl, matrixAccessToken, matrixDeviceId)
JSON_FIELDS(TurnCredentialsResponse, success, username, password, uris, ttl, error, code, message)
JSON_FIELDS(VoipTokenRequest, token, bundleId)
JSON_FIELDS(VoipTokenResponse, success, id, error)
JSON_FIELDS(ReportClientRequest, bundleId)
JSON_FIELDS(ReportClientResponse, success, registrationApp)
JSON_FIELDS(UserDirectoryEntry, userId, mxid, name, avatarUrl, hasMatrixIdentity, isCorvessaActive)
JSON_FIELDS(UserDirectoryResponse, success, results, total)
