#pragma once

enum class SignInWay;

/// What the core must know of the application's sign-in.
struct AuthState {
    static AuthState &shared();

    /// Whether the person signed out by choice. Where it is set, saving a token after that is reported.
    std::function<bool()> signedOutDeliberately;
    /// Somebody has signed out, and nobody has signed in since.
    bool isAuthGateVisible = false;

    /// Forgets the previous account, before the next one is stored.
    std::function<void()> onUserChanged;
    /// A sign-in of any kind has stored its session; it is not published yet.
    std::function<void(bool isNewAccount)> onSessionStored;
    /// A person has come in by a door of their own; it is not published yet.
    std::function<void(SignInWay)> onAuthLogin;
};
