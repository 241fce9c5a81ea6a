#pragma once

#include "Platform/tasks/Task.h"
#include "Platform/time/Clock.h"

struct AuthResponse;

struct SilentSignInOptions {
    QString platform = "macos";
    /// A limit for the request, besides the client's own.
    std::optional<Seconds> limit;
};

/// Signs the device in as itself, with no question to the person. Throws as the request and completeSignIn() do,
/// TimedOut, and TaskCancelled for a person who signed out by choice.
Task<> signInSilently(SilentSignInOptions options = {});

/// The request alone, in this device's name.
Task<AuthResponse> authAsThisDevice(QString platform = "macos");
