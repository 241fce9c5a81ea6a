/*
 * Declares the messaging and call requests; each answers a task with the service's reply, and a
 * search is read page by page through limit and offset.
 */
#pragma once

#include "Platform/tasks/Task.h"
#include "TAVICore/account/Messaging.h"

/// Messaging and calls.
namespace api {

Task<MatrixLoginResponse> matrixLogin();
Task<ReportClientResponse> reportClient(QString bundleId);
Task<TurnCredentialsResponse> fetchTurnCredentials();
Task<VoipTokenResponse> registerVoipToken(QString token, QString bundleId);
Task<VoipTokenResponse> registerVoipPusher(QString token, QString bundleId);
Task<UserDirectoryResponse> searchUsers(QString query, int limit, int offset);

} // namespace api
