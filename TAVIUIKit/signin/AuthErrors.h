#pragma once

#include "TAVICore/account/CompleteSignIn.h"

// What a failed door says.

/// A door was pressed before the person gave the consent that its host asks for.
struct TaviAuthConsentMissing : std::exception {
    const char *what() const noexcept override { return "consent is missing"; }
};

/// A failure that brings its own line.
struct DoorError : std::exception {
    explicit DoorError(const char *key) : key(key) {}
    const char *what() const noexcept override { return key; }

    const char *key;
};

/// The person gave up, in Apple's window too. That gets no line.
bool isAuthCancellation(const std::exception_ptr &error);
/// No answer came, so that another try may do better.
bool isAuthNetworkRetriable(const std::exception_ptr &error);
/// Likewise, and the device does have a network. A time-out counts.
bool isAuthServerSilent(const std::exception_ptr &error);

QString authDoorErrorText(const std::exception_ptr &error, SignInWay door);
/// Shown while a failed try is repeated; tries count from 1.
QString authRetryNote(const std::exception_ptr &error, int attempt);
