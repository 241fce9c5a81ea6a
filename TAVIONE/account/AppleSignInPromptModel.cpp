/*
 * Runs the linking of an Apple ID: link() starts signIn(), which gets a credential from the
 * provider, merges the accounts and calls finish(). The two public fields show the markup how far
 * it has come, and changed() tells of them.
 */
#include "TAVIONE/account/AppleSignInPromptModel.h"

#include "Platform/texts/Texts.h"
#include "TAVICore/account/AccountAPI.h"
#include "TAVICore/account/IdentityProviders.h"
#include "TAVICore/account/SignInAPI.h"
#include "TAVICore/configurations/SubscriptionStore.h"
#include "TAVICore/events/AuthTelemetry.h"
#include "TAVICore/log/AppLogger.h"
#include "TAVIUIKit/account/IdentityLinks.h"
#include "TAVIUIKit/signin/AuthErrors.h"

bool AppleSignInPromptModel::hasApple() const
{
    return bool(IdentityProviders::shared().apple);
}

void AppleSignInPromptModel::link()
{
    // While an attempt is running, further calls do nothing.
    if (!attempt_.isRunning())
        attempt_ = tasks_.start(signIn());
}

void AppleSignInPromptModel::finish()
{
    // Neither refresh is awaited, so linked() is emitted at once and whoever hears it may still
    // see the old profile.
    start(api::fetchProfile());
    start(SubscriptionStore::shared().refreshSubscriptionFromServer());
    Q_EMIT linked();
}

Task<> AppleSignInPromptModel::signIn()
{
    try {
        const auto credential = co_await IdentityProviders::shared().apple();
        // Set only once the provider has given its credential. The handler below relies on this to
        // tell a failure at the provider from one in the linking.
        isWorking = true;
        errorMessage.clear();
        Q_EMIT changed();
        if (credential.identityToken.isEmpty())
            throw DoorError("apple_gate_error");
        // A name without a given name counts as none and isn't sent.
        const bool hasName = credential.fullName && !credential.fullName->givenName.value_or("").isEmpty();
        co_await mergeAccounts(SignInWay::apple,
                               api::authWithApple(credential.identityToken,
                                                  hasName ? credential.fullName : std::nullopt, credential.email, {},
                                                  {.attachBearer = true}));
        finish();
    } catch (...) {
        const auto error = std::current_exception();
        // Somebody who cancels gets no error message and nothing is logged, but the state below is
        // still reset.
        if (!isAuthCancellation(error)) {
            AppLogger::auth.error("AppleSignInPromptView: auth failed: %@", error);
            errorMessage = isWorking                       ? localized("apple_gate_error")
                : AuthTelemetry::isAppleDoorFailure(error) ? localized("auth_error_apple_unavailable")
                                                           : localized("error_connection");
        }
    }
    isWorking = false;
    Q_EMIT changed();
}
