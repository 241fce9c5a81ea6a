#include "TAVICore/account/AccountAPI.h"

#include "TAVICore/account/AccountCaches.h"
#include "TAVICore/api/Requests.h"
#include "TAVICore/credentials/AuthIdentityCache.h"

Task<APIUserProfile> api::fetchProfile()
{
    const auto profile = co_await get<APIUserProfile>("/user/profile");
    if (APIClient::shared().hasAuthToken()) { // another program may have signed the person out meanwhile
        UserProfileCache::save(profile);
        AuthIdentityCache::update(profile);
        UserRoleCache::update(profile);
    }
    co_return profile;
}

Task<APIUserProfile> api::updateProfile(UpdateProfileRequest profile)
{
    return put<APIUserProfile>("/user/profile", profile);
}

Task<> api::deleteAccount()
{
    (co_await remove<SimpleResponse>("/user/account")).expectSuccess();
}

Task<AuthDeeplinkResponse> api::generateAuthDeeplink(QString source, std::optional<QString> to)
{
    return post<AuthDeeplinkResponse>("/auth/link/generate", AuthDeeplinkRequest{source, to});
}
