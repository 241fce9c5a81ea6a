#pragma once

/// The person's role, as the last profile told it, and what it allows in the application.
struct CachedUserRole {
    /// Keeps the old role when there is none.
    static void store(const std::optional<QString> &role);
    static bool isAdmin();
    /// Whether the settings show their entry for debugging.
    static bool hasDebugAccess();
};
