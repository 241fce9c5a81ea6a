#pragma once

struct DNSProtectionState;

/// What the connection must know of the person's DNS protection before the service has been asked for it.
struct DNSProtectionFlags {
    static void save(const DNSProtectionState &state);
    static void clear();
    /// False only when the last state said that the account has no protection, or that all categories are off.
    static bool mayBeProtected();
};
