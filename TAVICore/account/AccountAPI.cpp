#include "TAVICore/account/AccountAPI.h"

#include "TAVICore/account/AccountCaches.h"
#include "TAVICore/account/AccountMessages.h"
#include "TAVICore/account/CompleteSignIn.h"
#include "TAVICore/api/Requests.h"
#include "TAVICore/credentials/AuthIdentityCache.h"

static APIUserProfile kept(const APIUserProfile &profile, AccountEpoch asked)
{
    // Another program may have signed the person out meanwhile.
    if (asked.isCurrent() && APIClient::shared().hasAuthToken()) {
        UserProfileCache::save(profile);
        AuthIdentityCache::update(profile);
        UserRoleCache::update(profile);
        // Whoever asks learns it first: the accounts were joined on another device, or by a merge that got no answer.
        if (const auto here = lastSignedInUser(); here && here != profile.id && !isTokenInQuestion()) {
            setTokenInQuestion(true);
            post(MergeLeftOpen{});
        }
    }
    return profile;
}

Task<APIUserProfile> api::fetchProfile()
{
    const AccountEpoch asked;
    co_return kept(co_await get<APIUserProfile>("/user/profile"), asked);
}

Task<APIUserProfile> api::fetchProfile(QString authToken)
{
    Request request{.url = "/user/profile", .timeLimit = 15s};
    request.headers.set("Authorization", "Bearer " + authToken);
    return ask<APIUserProfile>(request, {.requiresAuth = false});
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
