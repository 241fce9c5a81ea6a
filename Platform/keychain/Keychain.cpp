#include "Platform/keychain/Keychain.h"

#include "Platform/keychain/DesktopKeychain.h"
#include "Platform/world/World.h"

Keychain &Keychain::shared()
{
    return World::shared<Keychain, DesktopKeychain>();
}
