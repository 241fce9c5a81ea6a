#include "TAVIUIKit/account/IdentityLinks.h"

#include "Platform/tasks/TaskOwner.h"
#include "Platform/texts/Texts.h"
#include "TAVICore/account/AccountAPI.h"
#include "TAVICore/account/AccountMessages.h"
#include "TAVICore/api/APIError.h"
#include "TAVICore/credentials/AuthIdentityCache.h"
#include "TAVICore/credentials/KeychainHelper.h"
#include "TAVIUIKit/signin/AuthErrors.h"

namespace {

Task<bool> link(SignInWay way, Task<LinkAccountResponse> request)
{
    const AccountEpoch asked;
    const auto reply = co_await request;
    if (!asked.isCurrent())
        throw TaskCancelled();
    if (reply.success == false)
        throw APIError(APIError::InvalidResponse);
    auto &keychain = KeychainHelper::shared();
    if (const auto own = keychain.getUserInfo(); own && reply.user && reply.user->id != own->id) {
        post(MergeLeftOpen{});
        if ((co_await api::fetchProfile()).id != reply.user->id)
            throw LinkedToAnotherAccount();
        // The accounts were joined on another device, and the application is about to change to the one that remains.
        co_return reply.alreadyLinked.value_or(false);
    }
    if (reply.user)
        keychain.saveUserInfo(reply.user->id, reply.user->email, reply.user->name);
    AuthIdentityCache::markLinked(way == SignInWay::google, way == SignInWay::apple, false);
    co_return reply.alreadyLinked.value_or(false);
}

Task<> complete(SignInWay way, Task<AuthResponse> request, AccountEpoch asked)
{
    co_await completeSignIn(co_await request, way, asked);
}

Task<> merge(SignInWay way, Task<AuthResponse> request)
{
    const AccountEpoch asked;
    co_await requireKeychain();
    co_await runMerge(complete(way, request, asked));
}

} // namespace

Task<bool> linkIdentity(SignInWay way, Task<LinkAccountResponse> request)
{
    return start(link(way, request));
}

Task<> mergeAccounts(SignInWay way, Task<AuthResponse> request)
{
    return start(merge(way, request));
}

bool asksForMerge(const std::exception_ptr &error, SignInWay way)
{
    const auto refusal = errorAs<APIError>(error);
    if (!refusal)
        return false;
    return refusal->kind == APIError::EmailBelongsToAnotherAccount || refusal->serverCode == "EMAIL_TAKEN"
        || (way != SignInWay::email && refusal->httpStatusCode == 409);
}

QString mergeErrorMessage(const std::exception_ptr &error, SignInWay way)
{
    if (errorAs<LinkedToAnotherAccount>(error)) {
        return way == SignInWay::apple ? localized("merge_error_apple_linked_other_account")
                                       : localized("merge_error_google_linked_other_account");
    }
    if (const auto text = authObstacleText(error))
        return *text;
    const auto refusal = errorAs<APIError>(error).value_or(APIError(APIError::InvalidResponse));
    if (refusal.serverCode == "MERGE_AFFILIATE_CONFLICT")
        return localized("merge_error_affiliate_conflict");
    if (refusal.serverCode == "MERGE_BLOCKED")
        return localized("merge_error_blocked");
    if (refusal.kind == APIError::EmailBelongsToAnotherAccount || refusal.kind == APIError::SessionGoneDuringCodeEntry)
        return refusal.errorDescription();
    if (refusal.kind == APIError::Unauthorized || refusal.httpStatusCode == 401)
        return localized("auth_error_wrong_credentials");
    return localized("error_unknown");
}
