/*
 * Stands behind the account page of the settings: shows the profile, edits name and email, links
 * an Apple ID, opens the merge sheet and deletes the account. loadAccount() shows what is stored
 * before it asks the service, and each new profile passes through setProfile(), which tells the
 * markup. Work in tasks_ belongs to the account that is signed in and ends in accountChanged().
 * The deletion itself runs outside tasks_, because it has to outlast both the settings window and
 * the session.
 */
#include "TAVIONE/account/MacAccountModel.h"

#include "Platform/desktop/Desktop.h"
#include "Platform/texts/Texts.h"
#include "Platform/world/World.h"
#include "TAVICore/account/AccountAPI.h"
#include "TAVICore/account/AccountCaches.h"
#include "TAVICore/account/AccountMessages.h"
#include "TAVICore/account/CurrentAccount.h"
#include "TAVICore/account/IdentityProviders.h"
#include "TAVICore/account/SignInAPI.h"
#include "TAVICore/api/APIError.h"
#include "TAVICore/api/UserFacingError.h"
#include "TAVICore/brand/BrandConfig.h"
#include "TAVICore/credentials/KeychainHelper.h"
#include "TAVICore/events/AuthTelemetry.h"
#include "TAVICore/log/AppLogger.h"
#include "TAVIONE/shell/AppMessages.h"
#include "TAVIONE/shell/CachedUserRole.h"
#include "TAVIONE/shell/MacWindowManager.h"
#include "TAVIONE/signin/SignOut.h"
#include "TAVIUIKit/account/IdentityLinks.h"
#include "TAVIUIKit/messages/MacFeedbackCenter.h"
#include "TAVIUIKit/signin/AuthErrors.h"

namespace {

QString orDash(const std::optional<QString> &text)
{
    return text && !text->isEmpty() ? *text : "—";
}

QString emailErrorText(const std::optional<QString> &reason)
{
    return reason == "email_taken"       ? localized("profile_email_taken")
        : reason == "email_not_editable" ? localized("profile_email_not_editable")
                                         : localized("profile_email_not_saved");
}

// An error that is no APIError is treated as an invalid response, so it is logged and gets the
// general message. The two known refusals have texts of their own and aren't logged.
QString emailErrorText(const std::exception_ptr &thrown)
{
    const auto error = errorAs<APIError>(thrown).value_or(APIError(APIError::InvalidResponse));
    if (error.kind == APIError::EmailBelongsToAnotherAccount)
        return emailErrorText(QString("email_taken"));
    if (error.serverCode == "email_taken" || error.serverCode == "email_not_editable")
        return emailErrorText(error.serverCode);
    AppLogger::app.error("Failed to update email: %@", thrown);
    return UserFacingError::message(thrown);
}

/// The session whose deletion got no answer, until the service shows that the account is still there.
struct UnansweredDeletion {
    std::optional<AccountEpoch> session;
};

/// Whether the service may have done what was asked. A proxy that has waited in vain for its answer gives one itself;
/// some have numbers of their own for that.
bool isUnanswered(const APIError &error)
{
    // An error without a status counts as 0. So 504 and 524 leave open what was done, while 500
    // and 503 are taken as the service's own refusal.
    const int status = error.httpStatusCode.value_or(0);
    return error.kind == APIError::NetworkError || status == 502 || status == 504 || status >= 520;
}

/// Takes the account off the service and this installation. A failure is told in a message of the whole application,
/// since the settings may have closed by then, or the session ended.
Task<> deleteAndRetire(std::optional<qint64> user)
{
    // Stands for the session that asked. It is made before the first wait, so that the checks
    // below notice a change of account in the meantime.
    const AccountEpoch asked;
    bool wasLeft = false, isSent = false;
    // Once true, wasLeft stays true, even if somebody signs in again before the answer. The
    // observation lives as long as this coroutine, and so do the variables it refers to.
    const auto leaving = CurrentAccount::shared().state.observe(
        [&](const CurrentAccount::State &account) { wasLeft |= !account.isSignedIn; });
    QString title = localized("delete_account_failed"), obstacle;
    try {
        // Where it was joined with another one elsewhere, the token stands for the account that remains.
        const auto owner = co_await api::fetchOwner();
        // An answer here shows that the account still exists, which settles the doubt left by an
        // earlier attempt.
        World::shared<UnansweredDeletion>().session.reset();
        // Without a known user the owner is compared with itself and the deletion goes ahead. With
        // user 7 and owner 9 the accounts were joined, and nothing is deleted.
        if (owner == user.value_or(owner)) {
            // Set just before the request, so that a failure of fetchOwner() isn't taken for a
            // deletion that may have happened.
            isSent = true;
            co_await api::deleteAccount();
        } else {
            obstacle = localized("delete_account_joined");
            post(MergeLeftOpen{});
        }
    } catch (...) {
        const auto error = std::current_exception();
        AppLogger::app.error("Account deletion failed: %@", error);
        obstacle = UserFacingError::message();
        // The service may have done it all the same, and would refuse the session from then on.
        const auto failure = errorAs<APIError>(error);
        auto &unanswered = World::shared<UnansweredDeletion>().session;
        if (isSent && failure && isUnanswered(*failure))
            unanswered = asked;
        // Also true when this attempt failed before it sent anything, if an earlier one in the
        // same session got no answer. That one may have deleted the account, which would explain
        // the failure now.
        if (unanswered == asked) {
            title = localized("delete_account_unanswered");
            obstacle = localized("delete_account_unanswered_message");
        }
    }
    // The session may have expired by now, which is no change of person.
    const auto here = lastSignedInUser();
    // The epoch may have ended although the person is the same, so an equal user id is enough as
    // well.
    const bool isSamePerson = asked.isCurrent() || (user && user == here);
    // Nobody has left: the accounts were found to be joined while this was asking.
    const bool isJoined = !isSamePerson && here && !wasLeft;
    if (obstacle.isEmpty() && isSamePerson) {
        // Only the person who asked is signed out. If somebody else has signed in since, their
        // session is left alone.
        signOut(true);
    } else if (!obstacle.isEmpty() && (isSamePerson || !here || isJoined)) {
        // Shown to the person who asked, when nobody is signed in, or when the accounts turned out
        // to be joined. Another person who has signed in meanwhile isn't told of it.
        MacFeedbackCenter::shared().show({.kind = SystemMessageKind::Error,
                                          .title = title,
                                          .message = isJoined ? localized("delete_account_joined") : obstacle,
                                          .primaryLabel = localized("ok")},
                                         "delete_account_failed");
    }
}

} // namespace

MacAccountModel &MacAccountModel::shared()
{
    return World::shared<MacAccountModel>();
}

MacAccountModel::MacAccountModel()
{
    // Comes first, since the observers below use devices_.
    renewDevices();
    connect(this, &MacAccountModel::profileChanged, this, &MacAccountModel::changed);
    // The first value is skipped: it is the state the model starts with, not a change of account.
    observations_.push_back(CurrentAccount::shared().state.observe([this](const auto &) { accountChanged(); },
                                                                   Published<CurrentAccount::State>::SkipFirst));
    observations_.push_back(observe<SettingsWindowClosed>([this] {
        dropEdits();
        devices_->forgetErrors();
        setShown(false);
    }));
    observations_.push_back(Texts::shared().language.observe([this](const auto &) { Q_EMIT profileChanged(); }));
}

bool MacAccountModel::isSignedIn() const
{
    return CurrentAccount::shared().isSignedIn();
}

QString MacAccountModel::name() const
{
    return orDash(profile_ ? profile_->name : std::nullopt);
}

QString MacAccountModel::email() const
{
    return orDash(profile_ ? profile_->displayEmail() : std::nullopt);
}

bool MacAccountModel::hasApple() const
{
    return bool(IdentityProviders::shared().apple);
}

// Sheets and the link error are cleared on opening as well as on closing, so the page never opens
// with a leftover sheet.
void MacAccountModel::setShown(bool shown)
{
    isShown_ = shown;
    closeLayers();
    if (shown)
        loadAccount();
}

void MacAccountModel::closeLayers()
{
    showLinkToApple = showMergeSheet = showDeleteAccountConfirmation = false;
    linkError.clear();
    Q_EMIT changed();
}

// Emits nothing itself. Both callers go on to something that emits changed().
void MacAccountModel::dropEdits()
{
    isEditingName = isEditingEmail = false;
    editedName = editedEmail = profileError = QString();
}

void MacAccountModel::accountChanged()
{
    // Comes before the reset, so that no task of the former account writes its result into the new
    // one's state.
    tasks_.endAll();
    // The ended tasks no longer reach the lines that clear these flags, and a flag left true would
    // block save() or deleteAccount() for good.
    isSavingProfile = isDeleting = false;
    dropEdits();
    // It was asked of the account that was here.
    showDeleteAccountConfirmation = false;
    // A merge changes the account, and still has something to say in its sheet.
    if (!isSignedIn())
        closeLayers();
    renewDevices();
    setProfile({});
    if (isShown_)
        loadAccount();
}

// Each account gets a fresh list, so devices and errors of the former one can't show up. The old
// list is deleted later, from the event loop, as it may be in use further up the call stack.
void MacAccountModel::renewDevices()
{
    if (devices_)
        devices_->deleteLater();
    devices_ = new DeviceListModel;
    devices_->setParent(this);
    // A removal that fails after the settings were closed leaves no error to be found at the next
    // opening. The handler holds its own list, not whichever one is current by then.
    connect(devices_, &DeviceListModel::removalFailed, this, [devices = devices_] {
        if (!MacWindowManager::shared().window(MacWindowManager::Settings))
            devices->forgetErrors();
    });
}

void MacAccountModel::setProfile(std::optional<APIUserProfile> profile, bool identityKnown)
{
    profile_ = std::move(profile);
    identityKnown_ = identityKnown;
    Q_EMIT profileChanged();
}

// Shows the cached profile first. Without one, and with nothing on display yet, id, email and name
// from the keychain must do, marked as not fully known. Then the service is asked, and its answer
// replaces either.
void MacAccountModel::loadAccount()
{
    if (!isSignedIn())
        return;
    // It knows of a link that was made since the last load.
    if (const auto cached = UserProfileCache::load())
        setProfile(cached);
    else if (const auto user = KeychainHelper::shared().getUserInfo(); user && !profile_)
        setProfile(APIUserProfile{.id = user->id, .email = user->email, .name = user->name}, false);
    // Only the newest load may deliver a profile.
    loading_.cancel();
    loading_ = tasks_.start(loadProfile());
    // Tells the markup when the load has ended, even if it failed and so brought no profile. The
    // copy of loading_ keeps this waiting for its own load if another one replaces it.
    tasks_.start([this, loading = loading_]() -> Task<> {
        co_await loading.ended();
        Q_EMIT changed();
    });
    devices_->load();
    Q_EMIT changed();
}

Task<> MacAccountModel::loadProfile()
{
    try {
        const auto profile = co_await api::fetchProfile();
        // A later load or a saved edit may have cancelled this one, and the older answer must not
        // overwrite the newer profile or the stored user info.
        if (co_await isCancelled())
            co_return;
        CachedUserRole::store(profile.role);
        KeychainHelper::shared().saveUserInfo(profile.id, profile.email, profile.name);
        setProfile(profile);
    } catch (const APIError &error) {
        AppLogger::app.error("Failed to load profile, keeping cached value: %@", error.what());
    }
}

void MacAccountModel::editName()
{
    editedName = profile_ ? profile_->name.value_or(QString()) : QString();
    open(isEditingName);
}

void MacAccountModel::editEmail()
{
    // The field starts empty, unlike the name's, which starts with the present name.
    editedEmail.clear();
    open(isEditingEmail);
}

// Forgetting savedField_ cuts the field loose from a save still under way: update() will then
// neither close it nor put an error beside it.
void MacAccountModel::open(bool &isEditing)
{
    isEditing = true;
    // What is still being saved was sent from this field before it was closed.
    if (savedField_ == &isEditing)
        savedField_ = nullptr;
    Q_EMIT changed();
}

void MacAccountModel::saveName()
{
    // A name of blanks alone isn't sent, and the field stays open.
    if (const QString name = editedName.trimmed(); !name.isEmpty())
        save({.name = name});
}

void MacAccountModel::saveEmail()
{
    // Only an "@" is asked for here; whether the address is acceptable is left to the service.
    if (const QString email = editedEmail.trimmed(); email.contains('@'))
        save({.email = email});
}

void MacAccountModel::save(UpdateProfileRequest change)
{
    // One save at a time, for name and email together, since they share profileError and
    // savedField_.
    if (std::exchange(isSavingProfile, true))
        return;
    // The address of the flag serves as the mark of which field was sent. The change holds either
    // a name or an email.
    savedField_ = change.email ? &isEditingEmail : &isEditingName;
    profileError.clear();
    Q_EMIT changed();
    tasks_.start(update(change));
}

Task<> MacAccountModel::update(UpdateProfileRequest change)
{
    const AccountEpoch asked;
    // References to the members, so that after the wait they show what the person has done with
    // the field by then.
    bool &isEditing = change.email ? isEditingEmail : isEditingName;
    const auto &edited = change.email ? editedEmail : editedName;
    QString error;
    try {
        const auto profile = co_await api::updateProfile(change);
        // The service can accept the request and still refuse the email, with the reason in the
        // profile it returns.
        if (change.email && profile.emailUpdated == false) {
            error = emailErrorText(profile.emailRejectedReason);
        } else if (asked.isCurrent()) {
            // A load begun before the change could still bring the old name or email and undo it
            // on the page.
            loading_.cancel();
            KeychainHelper::shared().saveUserInfo(profile.id, profile.email, profile.name);
            // The field closes only if it still holds what was sent. If "Ann" was sent and the
            // person has typed "Anna" since, it stays open and keeps the new text.
            if (savedField_ == &isEditing && edited.trimmed() == (change.email ? change.email : change.name))
                isEditing = false;
            setProfile(profile);
        }
    } catch (...) {
        if (change.name)
            AppLogger::app.error("Failed to update name: %@", std::current_exception());
        error = change.email ? emailErrorText(std::current_exception()) : UserFacingError::message();
    }
    // Somebody who has left the field hears nothing more of it.
    if (isEditing && savedField_ == &isEditing)
        profileError = error;
    // Reached after success, refusal and error alike, so that the next save is possible.
    isSavingProfile = false;
    Q_EMIT changed();
}

// Without an Apple provider the link sheet would have nothing to offer, so the merge sheet opens
// directly.
void MacAccountModel::offerLink()
{
    (hasApple() ? showLinkToApple : showMergeSheet) = true;
    Q_EMIT changed();
}

void MacAccountModel::linkApple()
{
    tasks_.start([this]() -> Task<> {
        try {
            const auto credential = co_await IdentityProviders::shared().apple();
            // Thrown so that it ends in the handler below, like any other failure of the linking.
            if (credential.identityToken.isEmpty())
                throw DoorError("merge_apple_token_error");
            co_await linkIdentity(SignInWay::apple, api::linkWithApple(credential.identityToken, {}));
            showLinkToApple = false;
            // Also emits changed(), which makes the closing of the link sheet visible to the
            // markup.
            loadAccount();
        } catch (...) {
            const auto error = std::current_exception();
            // After a cancellation the sheet stays as it is, without an error.
            if (isAuthCancellation(error))
                co_return;
            AppLogger::app.error("Apple link failed: %@", error);
            // An error from the service gets the general text for such errors; one from the
            // provider or an empty token gets the text about linking with Apple.
            linkError =
                errorAs<APIError>(error) ? UserFacingError::message() : mergeErrorMessage(error, SignInWay::apple);
            Q_EMIT changed();
        }
    });
}

void MacAccountModel::openMerge()
{
    showLinkToApple = false;
    showMergeSheet = true;
    Q_EMIT changed();
}

void MacAccountModel::closeMerge()
{
    showMergeSheet = false;
    Q_EMIT changed();
    // The merge may have changed name, email or devices, so everything is loaded again.
    loadAccount();
}

void MacAccountModel::signOut()
{
    ::signOut();
}

void MacAccountModel::requestAccountDeletion()
{
    // A brand with its own page for this sends the person there; no confirmation opens, and
    // nothing is deleted from here.
    if (const QUrl page = BrandConfig::current().accountDeletionURL; !page.isEmpty()) {
        Desktop::shared().open(page.toString(QUrl::FullyEncoded));
        return;
    }
    showDeleteAccountConfirmation = true;
    Q_EMIT changed();
}

void MacAccountModel::deleteAccount()
{
    if (std::exchange(isDeleting, true))
        return;
    Q_EMIT changed();
    // The deletion is started on its own, with the user as of this moment, and tasks_ holds only
    // the wait for it. A change of account ends that wait but not the deletion, and
    // accountChanged() then clears isDeleting.
    tasks_.start([this, deleting = start(deleteAndRetire(lastSignedInUser()))]() -> Task<> {
        co_await deleting;
        isDeleting = false;
        Q_EMIT changed();
    });
}
