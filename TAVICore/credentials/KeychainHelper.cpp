/*
 * Gives the application one place for its account: token and user info go on to
 * SharedAuthKeychain, while the last user's id lies in Defaults. Each write of a token is followed
 * by a posted event that tells how it went, also when getToken() moves a token over from Defaults.
 */
#include "TAVICore/credentials/KeychainHelper.h"

#include "Platform/defaults/Defaults.h"
#include "Platform/world/World.h"
#include "TAVICore/account/AccountMessages.h"
#include "TAVICore/credentials/SharedAuthKeychain.h"
#include "TAVICore/log/AppLogger.h"

static constexpr auto oldTokenKey = "authToken";
static constexpr auto lastUserKey = "tavi_last_logged_in_user_id";

KeychainHelper &KeychainHelper::shared()
{
    return World::shared<KeychainHelper>();
}

std::optional<QString> KeychainHelper::getToken()
{
    if (const auto token = SharedAuthKeychain::getToken())
        return token;
    // Where older builds kept it.
    const auto token = Defaults::standard().get<QString>(oldTokenKey);
    if (token) {
        AppLogger::auth.info("Migrating token from UserDefaults to Keychain");
        // Renews instead of saving, since the session is the same and the AccountEpoch must not
        // advance. The old copy goes only after a successful write; until then each call finds it
        // and tries again. The caller gets the token either way.
        if (renewToken(*token))
            Defaults::standard().remove(oldTokenKey);
    }
    return token;
}

static bool announce(bool saved)
{
    if (saved)
        post(AuthTokenSaved{});
    else
        post(AuthTokenSaveFailed{});
    return saved;
}

bool KeychainHelper::saveToken(const QString &token)
{
    return announce(SharedAuthKeychain::saveToken(token));
}

bool KeychainHelper::renewToken(const QString &token)
{
    return announce(SharedAuthKeychain::renewToken(token));
}

bool KeychainHelper::deleteToken()
{
    // Left in place, the old copy would be picked up by the next getToken() and bring the ended
    // session back.
    Defaults::standard().remove(oldTokenKey);
    return SharedAuthKeychain::deleteToken();
}

std::optional<UserInfo> KeychainHelper::getUserInfo() const
{
    return SharedAuthKeychain::getUser();
}

void KeychainHelper::saveUserInfo(qint64 id, const std::optional<QString> &email, const std::optional<QString> &name)
{
    SharedAuthKeychain::saveUser(id, email, name);
}

void KeychainHelper::deleteUserInfo()
{
    SharedAuthKeychain::deleteUser();
}

std::optional<qint64> KeychainHelper::getLastLoggedInUserId() const
{
    return Defaults::standard().get<qint64>(lastUserKey);
}

void KeychainHelper::saveLastLoggedInUserId(qint64 id)
{
    Defaults::standard().set(lastUserKey, id);
}

void KeychainHelper::deleteLastLoggedInUserId()
{
    Defaults::standard().remove(lastUserKey);
}

bool KeychainHelper::retireDeviceIdAfterAccountDeletion()
{
    // Removes the device's id alone; token and user info have their own calls.
    return SharedAuthKeychain::deleteDeviceId();
}
