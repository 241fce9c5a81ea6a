#include "TAVICore/account/AuthState.h"

#include "Platform/world/World.h"

AuthState &AuthState::shared()
{
    return World::shared<AuthState>();
}
