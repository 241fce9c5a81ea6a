/*
 * Gives VPNError its JSON fields, its conversion from other exceptions and its text.
 */
#include "Platform/vpn/VPNError.h"

#include "Platform/json/JsonFields.h"
#include "Platform/tasks/TaskErrors.h"

JSON_FIELDS(VPNError::Wish, suite, key)
JSON_FIELDS(VPNError, domain, code, text, waitsFor, isFinal)

VPNError VPNError::from(const std::exception_ptr &error)
{
    return errorAs<VPNError>(error).value_or(VPNError(connectionFailed, describe(error)));
}

const char *VPNError::what() const noexcept
{
    // Stored in the object because the returned pointer must outlive this call.
    what_ = QString("%1 %2: %3").arg(domain, QString::number(code), text).toUtf8();
    return what_.constData();
}

bool VPNError::isPermissionFailure() const
{
    // is() compares the domain too, so code 1 from another domain doesn't count.
    return is(configurationInvalid) || is(configurationDisabled) || is(configurationStale)
        || is(configurationReadWriteFailed);
}
