#include "TAVIUIKit/signin/AuthHooks.h"

#include "Platform/world/World.h"

AuthHooks &AuthHooks::shared()
{
    return World::shared<AuthHooks>();
}
