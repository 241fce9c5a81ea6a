/*
 * Drives the e-mail door through its phases, from an address to a code or password and, if need
 * be, to the question of a merge. Each request goes through run(), whose DoorAttempt allows one at
 * a time and makes isBusy() true meanwhile. The callbacks only change fields, since run() emits
 * changed() after them. LastMailedCode is shared with other windows and earlier runs, so it is
 * asked before a code is requested and updated when the service refuses one.
 */
#include "TAVIUIKit/signin/TaviEmailCodeModel.h"

#include "Platform/texts/Texts.h"
#include "Platform/texts/Wording.h"
#include "TAVICore/api/APIError.h"
#include "TAVICore/api/UserFacingError.h"
#include "TAVIUIKit/signin/AuthErrors.h"
#include "TAVIUIKit/signin/AuthHooks.h"

static constexpr int codeLength = 6;

TaviEmailCodeModel::TaviEmailCodeModel()
{
    // A code that is still good opens the model at the code field, with its address filled in.
    if (const auto &last = LastMailedCode::shared().get(); last.isGood()) {
        email_ = last.address;
        enterCode(last);
    }
}

/// The service has the last word on an address, so only what can't be one is refused here.
bool TaviEmailCodeModel::isEmailValid() const
{
    const auto address = email_.trimmed();
    const auto domain = address.section('@', 1);
    return address.size() >= 5 && domain.contains('.') && !domain.endsWith('.');
}

QString TaviEmailCodeModel::digitsOf(const QString &text)
{
    QString digits;
    // Goes by whole code points, since some scripts' digits take two UTF-16 units. "12-34 567"
    // gives "123456".
    for (const char32_t character : text.toUcs4()) {
        if (QChar::isDigit(character) && digits.size() < codeLength)
            digits += QString::number(QChar::digitValue(character));
    }
    return digits;
}

QString TaviEmailCodeModel::resendText() const
{
    const auto seconds = sent_.nextIn();
    return seconds > 0 ? localized("auth_code_resend_in", seconds) : localized("auth_code_resend");
}

QString TaviEmailCodeModel::subscriptionsToMove() const
{
    return toMove_.subscriptions ? numberText(*toMove_.subscriptions) : QString();
}

QString TaviEmailCodeModel::devicesToMove() const
{
    return toMove_.devices ? numberText(*toMove_.devices) : QString();
}

void TaviEmailCodeModel::requestCode()
{
    // In the Email phase this mails to the typed address; in the others it is a resend to the same
    // address, which must wait for the countdown.
    if (phase_ == Email ? !isEmailValid() || isBusy() : !canResend())
        return;
    const auto address = phase_ == Email ? email_.trimmed() : sentTo();
    // The service wouldn't mail another one yet. A window that has closed may have asked for this one.
    if (const auto &last = LastMailedCode::shared().get(); last.address == address && last.nextIn() > 0) {
        enterCode(last);
        Q_EMIT changed();
        return;
    }
    const auto request = doors::requestCode(address);
    // run() takes a task without a result, so `request` is wrapped, and captured as well for its
    // code to be read at the end.
    run(runTask([request]() -> Task<> { co_await request; }), [=, this](const std::exception_ptr &error) {
        const auto refusal = errorAs<APIError>(error);
        if (!error)
            enterCode(request.result());
        else if (phase_ == Email && refusal && refusal->kind == APIError::EmailCodeRateLimited)
            enterCode(codeBefore(address, *refusal));
        else
            showError(error);
    });
}

/// Finds the code for whose sake the service mails no other one yet. The answer to its request may have been lost, or
/// that was made before this program began.
MailedCode TaviEmailCodeModel::codeBefore(const QString &address, const APIError &refusal)
{
    auto last = LastMailedCode::shared().get();
    if (last.address == address && last.nextIn() > 0)
        return last;
    const auto now = Clock::shared().sinceBoot();
    // Nothing usable is known of the earlier code, so one is assumed with the usual life of 600 s.
    if (last.address != address || !last.isGood())
        last = {.address = address, .endsAt = now + Seconds(MailedCode::usualLife)};
    last.nextAt = now + Seconds(refusal.retryAfterSec.value_or(MailedCode::usualPause));
    // Makes isSent() false, and lets enterCode() show the refusal for as long as the pause lasts.
    last.refusal = std::make_exception_ptr(refusal);
    LastMailedCode::shared().keep(last);
    return last;
}

void TaviEmailCodeModel::enterCode(const MailedCode &sent)
{
    phase_ = Code;
    sent_ = sent;
    error_ = sent.refusal && sent.nextIn() > 0 ? UserFacingError::message(sent.refusal) : QString();
    code_.clear();
    countdown_ = Clock::shared().every(1s, [this] {
        // Emitted before the timer stops, so that the last tick still turns the countdown into the
        // resend text.
        Q_EMIT changed();
        if (sent_.nextIn() == 0)
            countdown_.stop();
    });
}

void TaviEmailCodeModel::setCode(const QString &text)
{
    const auto digits = digitsOf(text);
    // Unchanged digits aren't submitted twice. A failed code is cleared from the field, so typing
    // it again does submit it.
    if (std::exchange(code_, digits) == digits)
        return;
    if (digits.size() == codeLength && !isBusy())
        submitCode(digits, EmailCodeIntent::create);
    Q_EMIT changed();
}

static bool isSpent(const APIError &refusal)
{
    // Any other refusal, such as that of a mistyped code, leaves the kept code good for another
    // try.
    return refusal.kind == APIError::EmailCodeExpired || refusal.kind == APIError::EmailCodeNotRequested
        || refusal.kind == APIError::EmailCodeTooManyAttempts;
}

void TaviEmailCodeModel::submitCode(const QString &code, EmailCodeIntent intent)
{
    run(doors::withCode(sentTo(), code, intent), [=, this](const std::exception_ptr &error) {
        const auto refusal = errorAs<APIError>(error);
        if (!error) {
            // This may also come after an error was shown, if the request succeeds late.
            Q_EMIT succeeded();
        } else if (refusal && refusal->preview && intent == EmailCodeIntent::create) {
            // The service asks before it merges. Keeping the code makes asksToMerge() true; with
            // the merge intent a preview is shown as an error instead.
            toMove_ = refusal->preview->transferable.value_or(EmailCodeMergeTransferable());
            codeToMerge_ = code;
        } else {
            if (refusal && isSpent(*refusal)) {
                auto spent = LastMailedCode::shared().get();
                // Ends the code but keeps its nextAt, so asking again within the pause leads back
                // to the code field with this refusal.
                spent.endsAt = 0s;
                spent.refusal = error;
                LastMailedCode::shared().keep(spent);
            }
            showError(error);
            code_.clear();
        }
    });
}

void TaviEmailCodeModel::submitPassword()
{
    if (password_.isEmpty() || isBusy())
        return;
    run(doors::withPassword(sentTo(), password_), [this](const std::exception_ptr &error) {
        if (error)
            showError(error, true);
        else
            Q_EMIT succeeded();
    });
}

void TaviEmailCodeModel::joinAccounts()
{
    // The code is taken out before it is sent, which closes the question and makes a second call
    // do nothing.
    if (asksToMerge())
        submitCode(std::exchange(codeToMerge_, {}), EmailCodeIntent::merge);
}

void TaviEmailCodeModel::declineMerge()
{
    codeToMerge_.clear();
    Q_EMIT changed();
}

void TaviEmailCodeModel::changeEmail()
{
    // A sign-in that was already sent may still succeed, and then succeeded() follows.
    attempt_.cancel();
    code_.clear();
    password_.clear();
    showPhase(Email);
}

void TaviEmailCodeModel::showPhase(Phase phase)
{
    phase_ = phase;
    error_.clear();
    Q_EMIT changed();
}

void TaviEmailCodeModel::run(Task<> request, std::function<void(const std::exception_ptr &)> ended)
{
    error_.clear();
    attempt_.start(std::move(request), [this, ended](const std::exception_ptr &error) {
        ended(error);
        Q_EMIT changed();
    });
    // Tells the view that isBusy() is true now and the old error is gone.
    Q_EMIT changed();
}

void TaviEmailCodeModel::showError(const std::exception_ptr &error, bool isOfPassword)
{
    // These show no text. handOn() is asked last, so it never gets a cancellation or a missing
    // consent.
    if (isAuthCancellation(error) || errorAs<TaviAuthConsentMissing>(error) || AuthHooks::shared().handOn(error))
        return;
    // The general texts know of no wrong password.
    error_ = isOfPassword || authObstacleText(error) ? authDoorErrorText(error, SignInWay::email)
                                                     : UserFacingError::message(error);
}
