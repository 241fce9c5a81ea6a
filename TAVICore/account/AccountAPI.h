#pragma once

#include "Platform/tasks/Task.h"
#include "TAVICore/account/SignIn.h"

/// The person's account at the service.
namespace api {

// Both keep the profile for the next start too; see AccountCaches.h.
Task<APIUserProfile> fetchProfile();
Task<APIUserProfile> updateProfile(UpdateProfileRequest change);
/// Whose a token is that isn't stored.
Task<APIUserProfile> fetchProfile(QString authToken);
/// The id alone, which is there also when the rest of the profile can't be read.
Task<qint64> fetchOwner();
Task<qint64> fetchOwner(QString authToken);

Task<> deleteAccount();
Task<AuthDeeplinkResponse> generateAuthDeeplink(QString source, std::optional<QString> to);

} // namespace api
