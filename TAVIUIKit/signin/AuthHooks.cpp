/*
 * Keeps the application's hooks in one shared object, and passes a failure without an answer to
 * its handler, if one is set.
 */
#include "TAVIUIKit/signin/AuthHooks.h"

#include "Platform/world/World.h"
#include "TAVIUIKit/signin/AuthErrors.h"

AuthHooks &AuthHooks::shared()
{
    return World::shared<AuthHooks>();
}

bool AuthHooks::handOn(const std::exception_ptr &error, const std::function<void()> &retry) const
{
    if (!authUnreachableHandler || !isAuthNetworkRetriable(error))
        return false;
    authUnreachableHandler(retry);
    return true;
}
