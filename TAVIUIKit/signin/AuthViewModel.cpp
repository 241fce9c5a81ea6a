/*
 * Runs the doors of the sign-in screen, one at a time, and tells the markup when something that it
 * shows has changed. A press goes through enter(), which ends the attempt before it, remembers the
 * door and starts the steps; their end leads to succeeded(), to the application's handler or to an
 * error line. The progress of the wait is shared with the rest of the program, so this object
 * resets it with care and passes its signal on as its own.
 */
#include "TAVIUIKit/signin/AuthViewModel.h"

#include "Platform/keychain/Keychain.h"
#include "Platform/texts/Texts.h"
#include "Platform/texts/Wording.h"
#include "TAVICore/account/IdentityProviders.h"
#include "TAVICore/brand/BrandConfig.h"
#include "TAVICore/credentials/AuthIdentityCache.h"
#include "TAVIUIKit/signin/AuthErrors.h"
#include "TAVIUIKit/signin/AuthHooks.h"
#include "TAVIUIKit/signin/AuthWaitProgress.h"
#include "TAVIUIKit/signin/Doors.h"

AuthViewModel::AuthViewModel() : wait_(&AuthWaitProgress::shared())
{
    // A wait that was left at its last stage belongs to an earlier sign-in and would otherwise
    // show up on this new screen.
    if (wait_->state().stage == AuthWaitProgress::Stage::preparing)
        wait_->reset();
    connect(wait_, &AuthWaitProgress::changed, this, &AuthViewModel::changed);
    // The texts are worded anew at each read, so a change of language only has to make the markup
    // read them again.
    language_ = Texts::shared().language.observe([this](const QString &) { Q_EMIT changed(); });
    keychain_ = Keychain::shared().isAsking.observe([this](bool) { Q_EMIT changed(); });
}

AuthViewModel::~AuthViewModel()
{
    // Disconnecting comes first, or the reset below would send its signal into an object that is
    // being destroyed. The reset is left out when no door of this screen is at work, since the
    // wait may be another's.
    if (wait_)
        wait_->disconnect(this);
    if (wait_ && door_)
        wait_->reset();
}

QString AuthViewModel::subtitle() const
{
    if (linksApple_)
        return localized("auth_link_title");
    return isReturning_ ? localized("auth_reauth_title") : localized("auth_signin_title");
}

QString AuthViewModel::hint() const
{
    QStringList names;
    // A door that was used before is named only if it can also be offered now.
    if (AuthIdentityCache::linkedApple() && offersApple())
        names << localized("auth_apple_title");
    if (AuthIdentityCache::linkedGoogle() && offersGoogle())
        names << localized("auth_google_title");
    if (AuthIdentityCache::linkedEmail())
        names << localized("auth_block_taviid");
    if (linksApple_ || !isReturning_ || names.isEmpty())
        return {};
    return localized("auth_reauth_hint", listText(names));
}

QString AuthViewModel::year() const
{
    return QString::number(Clock::shared().date().toLocalTime().date().year());
}

bool AuthViewModel::offersApple() const
{
    return bool(IdentityProviders::shared().apple);
}

bool AuthViewModel::offersGoogle() const
{
    return bool(IdentityProviders::shared().google);
}

bool AuthViewModel::offersCode() const
{
    return BrandConfig::current().qrEnabled;
}

bool AuthViewModel::isAtApple() const
{
    return door_ == SignInWay::apple;
}

bool AuthViewModel::isAtGoogle() const
{
    return door_ == SignInWay::google;
}

bool AuthViewModel::isLoading() const
{
    return wait_->state().busy;
}

QString AuthViewModel::note() const
{
    return Keychain::shared().isAsking && !isLoading() ? localized("auth_note_keychain") : QString();
}

void AuthViewModel::submitDeviceAuth()
{
    if (door_ != SignInWay::device && doors::knock(SignInWay::device))
        enter(SignInWay::device, doors::asGuest(), &AuthViewModel::submitDeviceAuth);
}

void AuthViewModel::startGoogleFlow()
{
    if (isAtGoogle() || !doors::knock(SignInWay::google))
        return;
    const auto inBrowser = [screen = QPointer(this)](bool isThere) {
        // A report can come after the door was left or the screen destroyed, and is then dropped.
        // Writing through the property also emits changed(), which a plain assignment to the
        // member would not.
        if (screen && screen->isAtGoogle())
            screen->setProperty("isInBrowser", isThere);
    };
    enter(SignInWay::google, doors::withGoogle(inBrowser), &AuthViewModel::startGoogleFlow);
}

void AuthViewModel::startAppleFlow()
{
    if (isAtApple() || !offersApple() || !(linksApple_ ? doors::hasConsent : doors::knock)(SignInWay::apple))
        return;
    // An id of 0 means unknown and is passed on as no id at all.
    const auto userId = currentUserId_ > 0 ? std::optional(qint64(currentUserId_)) : std::nullopt;
    enter(SignInWay::apple, linksApple_ ? doors::linkApple(userId) : doors::withApple(),
          &AuthViewModel::startAppleFlow);
}

void AuthViewModel::cancelWait()
{
    attempt_.cancel();
    wait_->reset();
    leave();
}

void AuthViewModel::enter(SignInWay door, Task<> steps, void (AuthViewModel::*again)())
{
    // This clears door_, so it has to run before the new door is set.
    cancelWait();
    door_ = door;
    errorMessage_.clear();
    attempt_.start(std::move(steps), [=, this](const std::exception_ptr &error) {
        if (!error) {
            leave();
            Q_EMIT succeeded();
            return;
        }
        // The door must be left before the retry is handed out: the flows ignore a press while
        // their own door is still set.
        cancelWait();
        const auto retry = [screen = QPointer(this), again] {
            if (screen)
                (screen.data()->*again)();
        };
        // Neither case shows an error line: a cancellation needs none, and a handler that took the
        // failure replaces it.
        if (isAuthCancellation(error) || AuthHooks::shared().handOn(error, retry))
            return;
        errorMessage_ = authDoorErrorText(error, door);
        Q_EMIT changed();
    });
    Q_EMIT changed();
}

void AuthViewModel::leave()
{
    door_.reset();
    isInBrowser_ = false;
    Q_EMIT changed();
}
