/*
 * Both tests look for an AppleSignInError in the exception, so a cancelled sign-in counts as a
 * door failure too.
 */
#include "TAVICore/events/AuthTelemetry.h"

#include "Platform/tasks/TaskErrors.h"

bool AuthTelemetry::isUserCancelled(const std::exception_ptr &error)
{
    const auto apple = errorAs<AppleSignInError>(error);
    return apple && apple->code == AppleSignInError::Cancelled;
}

bool AuthTelemetry::isAppleDoorFailure(const std::exception_ptr &error)
{
    return errorAs<AppleSignInError>(error).has_value();
}
