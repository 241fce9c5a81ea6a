#include "TAVICore/account/CompleteSignIn.h"

#include "Platform/defaults/Defaults.h"
#include "Platform/values/EnumTexts.h"
#include "Platform/world/World.h"
#include "TAVICore/account/AccountAPI.h"
#include "TAVICore/account/AccountMessages.h"
#include "TAVICore/account/AuthState.h"
#include "TAVICore/account/CurrentAccount.h"
#include "TAVICore/api/APIError.h"
#include "TAVICore/credentials/AuthIdentityCache.h"
#include "TAVICore/credentials/KeychainHelper.h"
#include "TAVICore/credentials/SharedAuthKeychain.h"
#include "TAVICore/events/AnomalyReporter.h"
#include "TAVICore/log/AppLogger.h"
#include "TAVICore/usage/TrafficLedger.h"

namespace {

constexpr auto tokenInQuestionKey = "tavi.owesAccountComparison";

struct Merges {
    int running = 0;
};

/// Asks with a token that is not stored yet.
Task<APIUserProfile> ownerOf(QString token, SignInWay way)
{
    AnomalyReporter::report("auth_token_without_user", {{"method", textOf(way)}});
    try {
        co_return co_await api::fetchProfile(token);
    } catch (const APIError &) {
    }
    if (co_await isCancelled())
        throw TaskCancelled();
    AnomalyReporter::report("auth_identity_unresolved", {{"method", textOf(way)}});
    throw APIError(APIError::InvalidResponse);
}

bool changesAccount(const AuthResponse &reply, SignInWay way)
{
    const auto id = reply.user->id;
    const auto previous = lastSignedInUser();
    if (!previous) {
        AppLogger::auth.info("Auth: first login on this install (newUserId=%ld)", id);
        return reply.accountSwitched.value_or(false);
    }
    if (previous == id) {
        AppLogger::auth.info("Auth: same user re-logged in (%ld) — preserving cache", id);
        return false;
    }
    AppLogger::auth.info("Auth: user changed %ld → %ld — running onUserChanged cleanup", *previous, id);
    if (way == SignInWay::device || way == SignInWay::silent) {
        AnomalyReporter::report("device_auth_resolved_to_other_user",
                                {{"from", QString::number(*previous)}, {"to", QString::number(id)}});
    }
    return true;
}

/// Never leaves one person's token beside another's name.
void storeSession(const AuthResponse &reply)
{
    auto &keychain = KeychainHelper::shared();
    const auto oldToken = keychain.getToken();
    if (!keychain.saveToken(reply.token))
        throw KeychainRefused();
    if (storeSignedInUser(*reply.user))
        return setTokenInQuestion(false);
    if (!oldToken || !keychain.saveToken(*oldToken))
        CurrentAccount::shared().expire();
    throw KeychainRefused();
}

void storeIdentities(const AuthResponse &reply, SignInWay way)
{
    if (way == SignInWay::device)
        AuthIdentityCache::markDeviceOnly();
    AuthIdentityCache::record(reply);
    if (way == SignInWay::google || way == SignInWay::apple || way == SignInWay::email)
        AuthIdentityCache::markLinked(way == SignInWay::google, way == SignInWay::apple, way == SignInWay::email);
}

} // namespace

const QStringList &textsOf(SignInWay)
{
    static const QStringList texts{"email", "google", "apple", "device", "partner", "merge", "silent"};
    return texts;
}

Task<> requireKeychain()
{
    if (const auto status = co_await SharedAuthKeychain::open(Keychain::Asker::person); status != KeychainStatus::Done)
        throw KeychainRefused(status);
    requireRoom();
}

void requireRoom()
{
    // A full disk lets the keychain be read, and takes nothing. What is there already would not be written.
    const auto probe = QUuid::createUuid().toRfc4122();
    const auto item = SharedAuthKeychain::commonItem("probe");
    if (Keychain::shared().save(item, probe) != KeychainStatus::Done)
        throw KeychainRefused(KeychainStatus::Done);
    Keychain::shared().remove(item);
}

std::optional<qint64> lastSignedInUser()
{
    const auto last = KeychainHelper::shared().getLastLoggedInUserId();
    return last ? last : SharedAuthKeychain::bestUserId();
}

bool storeSignedInUser(const APIUserProfile &user)
{
    if (!SharedAuthKeychain::saveUser(user.id, user.email, user.name))
        return false;
    KeychainHelper::shared().saveLastLoggedInUserId(user.id);
    TrafficLedger::setUser(user.id);
    return true;
}

Task<> runMerge(Task<> signIn)
{
    if (!CurrentAccount::shared().isSignedIn())
        co_return co_await signIn;
    setTokenInQuestion(true);
    ++World::shared<Merges>().running;
    co_await signIn.ended();
    --World::shared<Merges>().running;
    // Another sign-in may have settled it, but not what this one has left behind.
    if (signIn.state()->error())
        setTokenInQuestion(true);
    if (isTokenInQuestion())
        post(MergeLeftOpen{});
    signIn.result();
}

bool isMerging()
{
    return World::shared<Merges>().running > 0;
}

bool isTokenInQuestion()
{
    return isMerging() || Defaults::standard().has(tokenInQuestionKey);
}

void setTokenInQuestion(bool isInQuestion)
{
    Defaults::standard().set(tokenInQuestionKey, isInQuestion ? std::optional(true) : std::nullopt);
}

Task<> completeSignIn(AuthResponse reply, SignInWay way, AccountEpoch asked)
{
    if (reply.success == false || reply.token.isEmpty())
        throw APIError(APIError::InvalidResponse);
    if (!reply.user && asked.isCurrent())
        reply.user = co_await ownerOf(reply.token, way);
    // Before anything is forgotten. A silent sign-in has read the device's id a moment ago, and must not ask.
    if (way == SignInWay::silent)
        requireRoom();
    else
        co_await requireKeychain();
    if (!asked.isCurrent() || co_await isCancelled())
        throw TaskCancelled();

    const auto &application = AuthState::shared();
    if (changesAccount(reply, way) && application.onUserChanged)
        application.onUserChanged();
    storeSession(reply);
    if (application.onSessionStored)
        application.onSessionStored(reply.isNewUser.value_or(false));
    storeIdentities(reply, way);
    announceConfig(reply.vpnConfig);
    if (way != SignInWay::silent && application.onAuthLogin)
        application.onAuthLogin(way);
    CurrentAccount::shared().publish();
}
