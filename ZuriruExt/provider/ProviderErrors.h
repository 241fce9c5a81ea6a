#pragma once

#include "Platform/vpn/VPNError.h"

/// The errors with which the provider itself refuses a start, or ends a tunnel.
struct ProviderErrors {
    static VPNError noConfiguration();
    /// The time on the service channel is over.
    static VPNError unavailable();
    static VPNError invalidConfiguration();
    static VPNError switchedOff();
    static VPNError noEngine();
    /// Final where the person doesn't let the tunnel read there: another start would only ask them again.
    static VPNError keychainLocked();
    static VPNError unresolved(const QString &host);
    static VPNError carriedNothing();
    /// The engine has given the tunnel up without an error of its own.
    static VPNError sessionLost();
};
