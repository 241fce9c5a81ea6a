#pragma once

#include "Platform/tasks/Task.h"
#include "TAVICore/account/CompleteSignIn.h"
#include "TAVIUIKit/signin/MailedCode.h"

/// The ways in, each from the person's press to the published account. They throw what AuthErrors.h has words for, and
/// leave a failed one's wait card for the screen to end.
namespace doors {

/// Reports the press. False when the door must stay shut for want of consent.
bool knock(SignInWay door);
bool hasConsent(SignInWay door);

Task<> asGuest();
/// Signs in with Google. `isWithPerson` gets true when Google's page opens, and false when the person is back.
Task<> withGoogle(std::function<void(bool)> isWithPerson);
Task<> withApple();
/// Adds an Apple ID to the account that is signed in, which is that of `userId` if there is one.
Task<> linkApple(std::optional<qint64> userId);

Task<MailedCode> requestCode(QString email);
Task<> withCode(QString email, QString code, EmailCodeIntent intent);
Task<> withPassword(QString email, QString password);
Task<> withNewAccount(QString email, QString password, QString name);

/// Signs in with the QR token or the short code that a signed-in device shows.
Task<> withMergeCode(std::optional<QString> token, std::optional<QString> shortCode);
Task<> withPartnerLoginToken(QString token);

} // namespace doors
