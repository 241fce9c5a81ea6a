#include "TAVIONE/connection/VPNManagerError.h"

#include "Platform/texts/Texts.h"

VPNManagerError::VPNManagerError(Code code) : code(code), text_(errorDescription().toUtf8()) {}

QString VPNManagerError::errorDescription() const
{
    switch (code) {
    case managerNotInitialized:
        return "VPN manager not initialized";
    case invalidConfiguration:
        return "Invalid VPN configuration";
    case connectionFailed:
        return "Failed to connect to VPN";
    case permissionDenied:
        return localized("vpn_permission_denied_message");
    case personalConfigUnavailable:
        return localized("vpn_personal_config_unavailable_message");
    }
}

QString VPNManagerError::reason() const
{
    constexpr std::array reasons{"vpn_manager_not_initialized", "config_unparsed", "vpn_connection_failed",
                                 "permission_missing", "personal_config_unavailable"};
    return reasons.at(code);
}
