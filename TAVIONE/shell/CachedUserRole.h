#pragma once

/// The person's role, as the last profile told it, and what it allows in the application.
struct CachedUserRole {
    /// Stores the role; a missing or empty one leaves the old role in place.
    static void store(const std::optional<QString> &role);
    static bool isAdmin();
    /// Whether the role is one of those that may see tools for debugging.
    static bool hasDebugAccess();
};
