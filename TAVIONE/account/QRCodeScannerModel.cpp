#include "TAVIONE/account/QRCodeScannerModel.h"

#include "Platform/tasks/Timing.h"
#include "Platform/texts/Texts.h"
#include "TAVICore/account/AccountAPI.h"
#include "TAVICore/account/AccountCaches.h"
#include "TAVICore/account/AccountMergeAPI.h"
#include "TAVICore/account/CurrentAccount.h"
#include "TAVICore/api/APIError.h"
#include "TAVICore/api/UserFacingError.h"
#include "TAVICore/configurations/SubscriptionStore.h"
#include "TAVICore/log/AppLogger.h"
#include "TAVIONE/signin/AuthAdapter.h"
#include "TAVIUIKit/account/AccountIdentity.h"
#include "TAVIUIKit/signin/AuthErrors.h"
#include "TAVIUIKit/signin/Doors.h"

namespace {

QString mergeErrorText(const std::exception_ptr &thrown)
{
    if (const auto text = authObstacleText(thrown))
        return *text;
    const auto error = errorAs<APIError>(thrown);
    if (!error)
        return localized("error_connection");
    if (error->httpStatusCode == 404)
        return localized("merge_error_invalid_code");
    if (error->kind != APIError::ServerError)
        return error->errorDescription();
    const auto says = [&](const char *word) { return error->message.contains(word, Qt::CaseInsensitive); };
    if (says("expired") || says("invalid"))
        return localized("merge_error_invalid_code");
    if (says("same account"))
        return localized("merge_error_same_account");
    if (says("affiliate") || says("partner"))
        return localized("merge_error_affiliate_conflict");
    // Without an account here the code is a sign-in, and nothing is merged.
    return CurrentAccount::shared().isSignedIn() ? localized("merge_error_generic") : UserFacingError::message(thrown);
}

/// Without a new token the old one stands for the account that remains.
void followSurvivor(const QRAuthorizeResponse &reply)
{
    const auto survivor = reply.user && !reply.survivorUserId ? reply.user->id : reply.survivorUserId;
    if (reply.accountSwitched.value_or(survivor && survivor != lastSignedInUser()))
        AuthAdapter::runAccountSwitchCleanup();
    if (reply.user)
        storeSignedInUser(*reply.user);
    else if (survivor && survivor != lastSignedInUser())
        storeSignedInUser({.id = *survivor});
    CurrentAccount::shared().publish();
}

Task<std::optional<MergeFromInfo>> authorize(MergeCode code, AccountEpoch asked)
{
    const auto reply =
        co_await (code.token ? api::authorizeMergeQR(*code.token) : api::authorizeMergeShortCode(*code.shortCode));
    if (!reply.success)
        throw DoorError("merge_error_generic");
    if (!asked.isCurrent())
        throw TaskCancelled();
    if (const QString token = reply.token.value_or(QString()); token.isEmpty())
        followSurvivor(reply);
    else
        co_await completeSignIn({.token = token, .user = reply.user, .accountSwitched = reply.accountSwitched},
                                SignInWay::merge, asked);
    co_return reply.mergedFrom;
}

/// Only for the account that was shown in the preview.
Task<std::optional<MergeFromInfo>> merge(MergeCode code, AccountEpoch asked)
{
    co_await requireKeychain();
    if (!asked.isCurrent())
        throw DoorError("merge_error_generic");
    std::optional<MergeFromInfo> from;
    co_await runMerge(runTask([&]() -> Task<> { from = co_await authorize(code, asked); }));
    start(SubscriptionStore::shared().refreshSubscriptionFromServer());
    co_return from;
}

/// Fetches the profile unless it is known. It names the own account where the preview doesn't.
Task<> learnOwnProfile()
{
    try {
        if (!UserProfileCache::load())
            co_await withTimeout(3s, api::fetchProfile());
    } catch (const std::exception &error) {
        AppLogger::auth.info("The merge preview goes without the profile: %s", error.what());
    }
}

} // namespace

/// The preview tells of no linked identity, and an account that has only such a one has a made-up address there.
QString QRCodeScannerModel::titleOf(const std::optional<MergePreviewUser> &user,
                                    const std::optional<MergePreviewUser> &other)
{
    if (!user)
        return {};
    const auto own = UserProfileCache::load();
    const auto isOwn = [&](const auto &side) { return own && side && side->email && side->email == own->email; };
    if (isOwn(other))
        return user->displayTitle(localized("link_code_account_of_code"));
    const auto identities = isOwn(user) ? AccountIdentity::list(own) : QList<AccountIdentity>();
    return user->displayTitle(identities.isEmpty() ? localized("link_code_account_unnamed")
                                                   : identities.first().detail);
}

QString QRCodeScannerModel::failureTitle()
{
    return CurrentAccount::shared().isSignedIn() ? localized("merge_failed_title")
                                                 : localized("merge_sign_in_failed_title");
}

void QRCodeScannerModel::show(Phase phase, const QString &outcome)
{
    phase_ = phase;
    outcome_ = outcome;
    Q_EMIT changed();
}

void QRCodeScannerModel::submitCode()
{
    if (phase_ != Input || !canSubmit())
        return;
    code_ = parseMergeCode(codeText);
    if (code_ == MergeCode())
        return show(Failure, localized("merge_error_invalid_code"));
    // Without an account here there is nothing to compare, and the code is a way to sign in.
    if (!CurrentAccount::shared().isSignedIn())
        return signIn();
    show(Checking);
    previewed_ = {};
    tasks_.start([this]() -> Task<> {
        try {
            preview_ = co_await api::previewMergeQR(code_.token, code_.shortCode);
            co_await learnOwnProfile();
            preview_.success ? show(Preview) : show(Failure, localized("merge_error_generic"));
        } catch (...) {
            show(Failure, mergeErrorText(std::current_exception()));
        }
    });
}

void QRCodeScannerModel::signIn()
{
    show(Checking);
    door_.start(doors::withMergeCode(code_.token, code_.shortCode), [this](const std::exception_ptr &error) {
        if (!error)
            show(Success);
        else if (isAuthCancellation(error))
            show(Input);
        else
            show(Failure, mergeErrorText(error));
    });
}

void QRCodeScannerModel::confirmMerge()
{
    if (phase_ != Preview)
        return;
    show(Merging);
    // The merge outlives the screen: its token is the only way into the account that remains.
    tasks_.start([this, merging = start(merge(code_, previewed_))]() -> Task<> {
        try {
            const auto from = (co_await merging).value_or(preview_.mergedFrom.value_or(MergeFromInfo()));
            show(Success,
                 from.transferredPeers ? localizedCount("merge_transferred_devices", *from.transferredPeers) : "");
        } catch (...) {
            show(Failure, mergeErrorText(std::current_exception()));
        }
    });
}

void QRCodeScannerModel::cancelPendingMerge()
{
    start(api::cancelMergeQR(code_.token, code_.shortCode));
    codeText.clear();
    show(Input);
}

void QRCodeScannerModel::tryAgain()
{
    show(Input);
}
