#pragma once

/// What the core must know of the application's sign-in.
struct AuthState {
    static AuthState &shared();

    /// Whether the person signed out by choice. Where it is set, saving a token after that is reported.
    std::function<bool()> signedOutDeliberately;
    bool isAuthGateVisible = false;
};
