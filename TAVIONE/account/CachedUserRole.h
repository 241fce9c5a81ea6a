#pragma once

/// The person's role, as the last profile told it, and what it allows in the application.
struct CachedUserRole {
    /// Stores the role; a missing or empty one leaves the old role in place.
    static void store(const std::optional<QString> &role);
    static bool isAdmin();
    /// Whether the settings show their entry for debugging.
    static bool hasDebugAccess();
};
