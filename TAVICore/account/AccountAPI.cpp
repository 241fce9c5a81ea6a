#include "TAVICore/account/AccountAPI.h"

#include "TAVICore/account/AccountCaches.h"
#include "TAVICore/account/AccountMessages.h"
#include "TAVICore/account/CompleteSignIn.h"
#include "TAVICore/api/Requests.h"
#include "TAVICore/credentials/AuthIdentityCache.h"

namespace {

/// The one field of a profile that some callers need.
struct Owner {
    qint64 id = 0;

    void fields(JsonFields &json);
};
JSON_FIELDS(Owner, id)

/// Another program may have signed the person out meanwhile.
bool isStillHere(AccountEpoch asked)
{
    return asked.isCurrent() && APIClient::shared().hasAuthToken();
}

/// Whoever asks learns it first: the accounts were joined on another device, or by a merge that got no answer.
void compareWithOwner(qint64 id)
{
    if (const auto here = lastSignedInUser(); here && here != id && !isTokenInQuestion()) {
        setTokenInQuestion(true);
        post(MergeLeftOpen{});
    }
}

APIUserProfile kept(const APIUserProfile &profile, AccountEpoch asked)
{
    if (isStillHere(asked)) {
        UserProfileCache::save(profile);
        AuthIdentityCache::update(profile);
        UserRoleCache::update(profile);
        compareWithOwner(profile.id);
    }
    return profile;
}

template <class Reply> Task<Reply> askWith(const QString &authToken)
{
    Request request{.url = "/user/profile", .timeLimit = 15s};
    request.headers.set("Authorization", "Bearer " + authToken);
    return api::ask<Reply>(request, {.requiresAuth = false});
}

} // namespace

Task<APIUserProfile> api::fetchProfile()
{
    const AccountEpoch asked;
    co_return kept(co_await get<APIUserProfile>("/user/profile"), asked);
}

Task<APIUserProfile> api::fetchProfile(QString authToken)
{
    return askWith<APIUserProfile>(authToken);
}

Task<qint64> api::fetchOwner()
{
    const AccountEpoch asked;
    const auto owner = co_await get<Owner>("/user/profile");
    if (isStillHere(asked))
        compareWithOwner(owner.id);
    co_return owner.id;
}

Task<qint64> api::fetchOwner(QString authToken)
{
    co_return (co_await askWith<Owner>(authToken)).id;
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
