#pragma once

#include "Platform/keychain/Keychain.h"
#include "Platform/tasks/Task.h"
#include "TAVICore/account/AccountEpoch.h"
#include "TAVICore/account/SignIn.h"
#include "TAVICore/events/ErrorReason.h"

/// All but `silent` are a person's own doors; `device` is the guest's, `merge` a code from another device.
enum class SignInWay { email, google, apple, device, partner, merge, silent };
const QStringList &textsOf(SignInWay);

/// The keychain stays locked, or doesn't take the session.
struct KeychainRefused : std::exception, HasReason {
    explicit KeychainRefused(KeychainStatus status = KeychainStatus::Unavailable) : status(status) {}

    /// How Keychain::open() ended. An open keychain that takes nothing lies on a full disk.
    KeychainStatus status;
    const char *what() const noexcept override { return "the keychain did not take the session"; }
    QString reason() const override { return "keychain"; }
};

/// Lets the desktop ask for the keychain's password, if it is locked, and tries whether it takes a secret; throws
/// KeychainRefused. A door does this before its request, which needs the device's id and may use up a code.
Task<> requireKeychain();
/// Does so without asking: one that is locked takes nothing.
void requireRoom();

/// The end of every sign-in and merge: cleans up after another account, stores the session, and publishes it.
///
///     const AccountEpoch asked;
///     co_await completeSignIn(co_await api::login(email, password), SignInWay::email, asked);
///
/// Throws TaskCancelled when somebody has signed in or out since `asked`, an APIError for an unusable reply, and
/// KeychainRefused; whoever was signed in then still is. Publishing may close the caller's window.
Task<> completeSignIn(AuthResponse reply, SignInWay way, AccountEpoch asked);

/// Runs a sign-in that may join the account that is here with another one. The service may have done so also when no
/// answer came: until the new session is stored, the token that is here is in question.
Task<> runMerge(Task<> signIn);

/// Stores whose the session is. False when the keychain did not take it.
bool storeSignedInUser(const APIUserProfile &user);
/// Whose data this installation holds, also after their session has expired. The stored user may be ahead of that,
/// since whoever loads a profile stores it.
std::optional<qint64> lastSignedInUser();
/// Whether the token may be another account's than that: the service has replaced it, or was asked for a merge, and the
/// two were not compared since. Nothing of this account may be sent with it until then.
bool isTokenInQuestion();
void setTokenInQuestion(bool isInQuestion);
/// Whether a merge is on its way. Until it has ended, a comparison settles nothing.
bool isMerging();
