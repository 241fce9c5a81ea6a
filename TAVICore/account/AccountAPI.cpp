#include "TAVICore/account/AccountAPI.h"

#include "TAVICore/account/AccountCaches.h"
#include "TAVICore/api/Requests.h"
#include "TAVICore/credentials/AuthIdentityCache.h"

static APIUserProfile kept(const APIUserProfile &profile, AccountEpoch asked)
{
    // Another program may have signed the person out meanwhile.
    if (asked.isCurrent() && APIClient::shared().hasAuthToken()) {
        UserProfileCache::save(profile);
        AuthIdentityCache::update(profile);
        UserRoleCache::update(profile);
    }
    return profile;
}

Task<APIUserProfile> api::fetchProfile()
{
    const AccountEpoch asked;
    co_return kept(co_await get<APIUserProfile>("/user/profile"), asked);
}

Task<APIUserProfile> api::updateProfile(UpdateProfileRequest change)
{
    const AccountEpoch asked;
    co_return kept(co_await put<APIUserProfile>("/user/profile", change), asked);
}

Task<> api::deleteAccount()
{
    (co_await remove<SimpleResponse>("/user/account")).expectSuccess();
}

Task<AuthDeeplinkResponse> api::generateAuthDeeplink(QString source, std::optional<QString> to)
{
    return post<AuthDeeplinkResponse>("/auth/link/generate", AuthDeeplinkRequest{source, to});
}
