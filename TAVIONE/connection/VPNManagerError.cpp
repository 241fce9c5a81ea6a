/*
 * Gives each failure code two texts: a localized one for the person, and a fixed key that what()
 * returns as well.
 */
#include "TAVIONE/connection/VPNManagerError.h"

#include "Platform/texts/Texts.h"

// text_ owns the bytes that what() points to. `code` is declared before it, so reason() can
// already read it here.
VPNManagerError::VPNManagerError(Code code) : code(code), text_(VPNManagerError::reason().toUtf8()) {}

QString VPNManagerError::errorDescription() const
{
    switch (code) {
    case managerNotInitialized:
        return localized("connect_reason_not_ready");
    case invalidConfiguration:
        return localized("connect_reason_invalid_configuration");
    case connectionFailed:
        return localized("connect_reason_failed");
    case permissionDenied:
        return localized("vpn_permission_denied_message");
    case personalConfigUnavailable:
        return localized("vpn_personal_config_unavailable_message");
    }
}

QString VPNManagerError::reason() const
{
    // Indexed by Code, so the order must be the same.
    constexpr std::array reasons{"vpn_manager_not_initialized", "config_unparsed", "vpn_connection_failed",
                                 "permission_missing", "personal_config_unavailable"};
    return reasons.at(code);
}
