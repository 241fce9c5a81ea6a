#include "TAVICore/events/AuthTelemetry.h"

static std::optional<AppleSignInError> appleError(const std::exception_ptr &error)
{
    try {
        std::rethrow_exception(error);
    } catch (const AppleSignInError &known) {
        return known;
    } catch (...) {
        return {};
    }
}

bool AuthTelemetry::isUserCancelled(const std::exception_ptr &error)
{
    const auto apple = appleError(error);
    return apple && apple->code == AppleSignInError::Cancelled;
}

bool AuthTelemetry::isAppleDoorFailure(const std::exception_ptr &error)
{
    return appleError(error).has_value();
}
