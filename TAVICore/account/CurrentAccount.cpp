/*
 * Rebuilds the signed-in state from the keychain at each publish(), which is why expire() deletes
 * the token first and publishes after that.
 */
#include "TAVICore/account/CurrentAccount.h"

#include "Platform/world/World.h"
#include "TAVICore/credentials/KeychainHelper.h"

CurrentAccount &CurrentAccount::shared()
{
    return World::shared<CurrentAccount>();
}

void CurrentAccount::publish()
{
    auto &keychain = KeychainHelper::shared();
    state_ = State{keychain.getToken().has_value(), keychain.getUserInfo()};
}

void CurrentAccount::expire()
{
    KeychainHelper::shared().deleteToken();
    publish();
}
