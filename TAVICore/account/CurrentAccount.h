#pragma once

#include "Platform/values/Published.h"
#include "TAVICore/credentials/UserInfo.h"

/// Who is signed in, for the windows that follow it. Without a token nobody is, a known device account neither.
class CurrentAccount {
public:
    struct State {
        bool isSignedIn = false;
        /// Stays when a session ends by itself.
        std::optional<UserInfo> user;

        bool operator==(const State &) const = default;
    };

    static CurrentAccount &shared();
    CurrentAccount() { publish(); }

    /// Assigned at every sign-in, also when the same person signs in again.
    const Published<State> &state = state_;
    bool isSignedIn() const { return state_->isSignedIn; }

    /// Tells what the keychain holds now: once it is open at the launch, and at the end of a sign-in or sign-out.
    void publish();
    /// The service has refused the token for good. What the person has here stays, for their return.
    void expire();

private:
    Published<State> state_;
};
