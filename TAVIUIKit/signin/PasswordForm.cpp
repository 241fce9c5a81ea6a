/*
 * Checks the typed form and either hands it to a door or returns a task that fails with the
 * reason.
 */
#include "TAVIUIKit/signin/PasswordForm.h"

#include "Platform/texts/Texts.h"
#include "TAVICore/language/Formatting.h"
#include "TAVIUIKit/signin/AuthErrors.h"
#include "TAVIUIKit/signin/Doors.h"

#include <QTextBoundaryFinder>

static int charactersIn(const QString &text)
{
    int count = 0;
    // Counts what a reader sees as characters, so an emoji made of several units counts once. An
    // empty text gives 0.
    for (QTextBoundaryFinder finder(QTextBoundaryFinder::Grapheme, text); finder.toNextBoundary() > 0;)
        ++count;
    return count;
}

static Task<> refuse(const char *key)
{
    throw DoorError(key);
    // Makes this a coroutine, so the error arrives when the task is awaited, not at the call.
    co_return;
}

bool PasswordForm::isFormValid(bool forLogin) const
{
    return isValidEmail(email) && charactersIn(password) >= 6
        && (forLogin || (!name.isEmpty() && confirmPassword == password));
}

Task<> PasswordForm::login() const
{
    return isFormValid(true) ? doors::withPassword(email, password) : refuse(textKey("fill_all"));
}

Task<> PasswordForm::registerAccount() const
{
    if (isFormValid(false))
        return doors::withNewAccount(email, password, name);
    // If all else is valid, only the repeated password can be wrong.
    return refuse(isFormValid(true) && !name.isEmpty() ? textKey("passwords_not_match") : textKey("fill_all"));
}
