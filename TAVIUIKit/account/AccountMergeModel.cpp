#include "TAVIUIKit/account/AccountMergeModel.h"

#include "Platform/process/Program.h"
#include "Platform/texts/Texts.h"
#include "TAVICore/account/AccountAPI.h"
#include "TAVICore/account/AccountCaches.h"
#include "TAVICore/account/CurrentAccount.h"
#include "TAVICore/account/IdentityProviders.h"
#include "TAVICore/account/SignInAPI.h"
#include "TAVICore/configurations/SubscriptionStore.h"
#include "TAVICore/log/AppLogger.h"
#include "TAVIUIKit/account/AccountIdentity.h"
#include "TAVIUIKit/account/IdentityLinks.h"
#include "TAVIUIKit/signin/AuthErrors.h"

static constexpr IdentitySignIn agreedMerge{.attachBearer = true, .confirmMerge = true};

AccountMergeModel::AccountMergeModel()
    : account_(CurrentAccount::shared().state.observe([this](const auto &) { accountChanged(); },
                                                      Published<CurrentAccount::State>::SkipFirst)),
      language_(Texts::shared().language.observe([this](const auto &) { Q_EMIT changed(); }))
{
}

bool AccountMergeModel::isSignedIn() const
{
    return CurrentAccount::shared().isSignedIn();
}

void AccountMergeModel::appear()
{
    tasks_.start(loadProfile());
}

void AccountMergeModel::accountChanged()
{
    profile_.reset();
    // A merge that the person has agreed to changes the account too; what waits for its end is asked then.
    if (!isSignedIn() || !answered_)
        questions_.clear();
    if (!isSignedIn()) {
        tasks_.cancelAll();
        showQRGenerator = showQRScanner = false;
        linkSuccess.clear();
        // Whose session has ended by itself is told what became of the attempt.
        if (!CurrentAccount::shared().state->user)
            linkError.clear();
        else if (!busy_.isEmpty())
            linkError = localized("email_code_session_gone");
        closeEmailSheet();
    }
    appear();
}

Task<> AccountMergeModel::loadProfile()
{
    if (!profile_ && isSignedIn())
        profile_ = UserProfileCache::load();
    isLoading_ = true;
    Q_EMIT changed();
    try {
        if (isSignedIn())
            profile_ = co_await api::fetchProfile();
    } catch (...) {
        AppLogger::app.error("AccountMergeView: failed to load profile, keeping cached value: %@",
                             std::current_exception());
        // It knows of a link that was made since.
        if (const auto stored = UserProfileCache::load())
            profile_ = stored;
    }
    isLoading_ = false;
    Q_EMIT changed();
}

LinkRow AccountMergeModel::row(SignInWay way, bool isLinked, const std::optional<QString> &name) const
{
    const QString linked = name && !name->isEmpty() ? *name : localized("merge_linked");
    const bool isInQuestion = std::ranges::count(questions_, way, &PendingMerge::way) > 0;
    return {.isLinked = isLinked,
            .isBusy = busy_.contains(way) || isInQuestion,
            .detail = isLinked ? linked : localized("merge_not_linked")};
}

LinkRow AccountMergeModel::apple() const
{
    const auto profile = profile_.value_or(APIUserProfile());
    const QString relay = Program::shared().settings["AppleRelayDomain"].toString();
    const bool isHidden = profile.appleEmailHidden == true
        || (!relay.isEmpty() && profile.appleEmail.value_or("").endsWith('@' + relay, Qt::CaseInsensitive));
    auto apple = row(SignInWay::apple, profile.hasApple == true,
                     isHidden ? localized("merge_apple_hidden") : profile.appleEmail);
    apple.isShown = apple.isLinked || IdentityProviders::shared().apple;
    return apple;
}

LinkRow AccountMergeModel::google() const
{
    const auto profile = profile_.value_or(APIUserProfile());
    const bool isLinked = profile.hasGoogle.value_or(profile.registrationType.value_or("").contains("google"));
    auto google = row(SignInWay::google, isLinked, profile.googleEmail);
    google.isShown = isLinked || IdentityProviders::shared().google;
    if (waitsForBrowser())
        google.detail = localized("auth_continue_in_browser");
    return google;
}

LinkRow AccountMergeModel::telegram() const
{
    const auto profile = profile_.value_or(APIUserProfile());
    const QString handle = AccountIdentity::telegramHandle(profile);
    return row(SignInWay::merge, profile.hasTelegram == true, handle.isEmpty() ? profile.telegramName : handle);
}

LinkRow AccountMergeModel::email() const
{
    const auto profile = profile_.value_or(APIUserProfile());
    return row(SignInWay::email, profile.hasEmailAuth == true, profile.displayEmail());
}

/// The attempt answers what the person is told of its success, or nothing when it has asked them a question.
void AccountMergeModel::run(SignInWay way, Task<QString> attempt)
{
    if (busy_.contains(way))
        return;
    busy_ << way;
    Q_EMIT changed();
    tasks_.start([this, way, attempt]() -> Task<> {
        try {
            if (const QString success = co_await attempt; !success.isEmpty()) {
                start(SubscriptionStore::shared().refreshSubscriptionFromServer());
                linkSuccess = isSignedIn() ? success : QString();
                if (way == SignInWay::email)
                    closeEmailSheet();
                co_await loadProfile();
            }
        } catch (...) {
            if (!isAuthCancellation(std::current_exception()))
                linkError = mergeErrorMessage(std::current_exception(), way);
        }
        busy_.remove(way);
        forgetAnswered();
    });
}

void AccountMergeModel::linkApple()
{
    run(SignInWay::apple, tryApple());
}

Task<QString> AccountMergeModel::tryApple()
{
    const auto credential = co_await IdentityProviders::shared().apple();
    if (credential.identityToken.isEmpty())
        throw DoorError("merge_apple_token_error");
    try {
        co_await linkIdentity(SignInWay::apple, api::linkWithApple(credential.identityToken, credential.email));
        co_return localized("merge_apple_linked");
    } catch (...) {
        if (!offersMerge({SignInWay::apple, api::authWithApple(credential.identityToken, {}, {}, {}, agreedMerge)}))
            throw;
    }
    co_return QString();
}

void AccountMergeModel::linkGoogle()
{
    run(SignInWay::google, tryGoogle());
}

Task<QString> AccountMergeModel::tryGoogle()
{
    if (!IdentityProviders::shared().google)
        throw DoorError("error_google_unavailable");
    browser_ = tasks_.start(IdentityProviders::shared().google());
    Q_EMIT changed();
    const QString token = co_await browser_;
    Q_EMIT changed();
    try {
        const bool already = co_await linkIdentity(SignInWay::google, api::linkWithGoogle(token));
        co_return already ? localized("merge_google_already_linked") : localized("merge_google_linked");
    } catch (...) {
        if (!offersMerge({SignInWay::google, api::authWithGoogle(token, agreedMerge)}))
            throw;
    }
    co_return QString();
}

void AccountMergeModel::openEmailSheet()
{
    showEmailMergeSheet = true;
    Q_EMIT changed();
}

void AccountMergeModel::closeEmailSheet()
{
    showEmailMergeSheet = false;
    emailMergeInput.clear();
    passwordMergeInput.clear();
    Q_EMIT changed();
}

bool AccountMergeModel::canSubmitEmail() const
{
    return !emailMergeInput.trimmed().isEmpty() && !passwordMergeInput.isEmpty();
}

void AccountMergeModel::submitEmailMerge()
{
    if (canSubmitEmail())
        run(SignInWay::email, tryEmail(emailMergeInput.trimmed(), passwordMergeInput));
}

Task<QString> AccountMergeModel::tryEmail(QString address, QString password)
{
    try {
        co_await mergeAccounts(SignInWay::email, api::mergeWithEmail(address, password, false));
        co_return localized("merge_email_merged");
    } catch (...) {
        if (!offersMerge({SignInWay::email, api::mergeWithEmail(address, password, true)}))
            throw;
    }
    closeEmailSheet();
    co_return QString();
}

/// Asks the person, if the error that is being handled allows a merge.
bool AccountMergeModel::offersMerge(PendingMerge merge)
{
    if (!asksForMerge(std::current_exception(), merge.way))
        return false;
    questions_ << merge;
    return true;
}

QString AccountMergeModel::mergeQuestion() const
{
    // Whoever is about to close the message of another outcome must not answer this.
    if (questions_.isEmpty() || answered_ || !linkSuccess.isEmpty() || !linkError.isEmpty())
        return {};
    const auto way = questions_.first().way;
    return way == SignInWay::apple ? localized("merge_apple_confirm_message")
        : way == SignInWay::google ? localized("merge_google_confirm_message")
                                   : localized("merge_email_confirm_message");
}

void AccountMergeModel::dismissQuestion()
{
    if (mergeQuestion().isEmpty())
        return;
    answered_ = questions_.takeFirst();
    Q_EMIT changed();
    tasks_.start([this]() -> Task<> { co_return forgetAnswered(); });
}

/// Lets the next question be asked, unless the merge has only begun.
void AccountMergeModel::forgetAnswered()
{
    if (answered_ && !busy_.contains(answered_->way))
        answered_.reset();
    Q_EMIT changed();
}

void AccountMergeModel::confirmMerge()
{
    if (answered_)
        run(answered_->way, tryMerge(*answered_));
}

Task<QString> AccountMergeModel::tryMerge(PendingMerge merge)
{
    co_await mergeAccounts(merge.way, merge.request);
    co_return merge.way == SignInWay::email ? localized("merge_email_merged") : localized("merge_accounts_merged");
}
