#pragma once

struct APIUserProfile;
struct AuthResponse;

/// Which ways to sign in the account was last known to have: it decides which doors a returning person is
/// shown, and whether a device may be signed in silently.
struct AuthIdentityCache {
    enum class IdentityKnowledge { linked, deviceOnly, unknown };
    static IdentityKnowledge knowledge();
    static bool hasLinkedIdentity() { return linkedApple() || linkedGoogle() || linkedEmail(); }
    static bool linkedApple();
    static bool linkedGoogle();
    static bool linkedEmail();

    /// Never takes an identity away. The stored profile learns of the new one, too.
    static void markLinked(bool google, bool apple, bool email);
    static void markDeviceOnly();
    static void update(const APIUserProfile &profile);
    /// The reply of a silent sign-in, which may say nothing of identities.
    static void record(const AuthResponse &deviceAuth);
    static void clear();
};
