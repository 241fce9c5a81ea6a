#pragma once

#include "TAVICore/account/CompleteSignIn.h"

// Sorts the errors of a sign-in, and words them for the sign-in screens.

/// A door was pressed before the person gave the consent that its host asks for.
struct TaviAuthConsentMissing : std::exception {
    const char *what() const noexcept override { return "consent is missing"; }
};

/// A failure that carries the key of the text that the person is shown.
struct DoorError : std::exception {
    explicit DoorError(const char *key) : key(key) {}
    const char *what() const noexcept override { return key; }

    const char *key;
};

/// Whether the sign-in was cancelled, here or in Apple's window. A cancellation shows no error line.
bool isAuthCancellation(const std::exception_ptr &error);
/// Whether the network brought no answer, so that another try may do better.
bool isAuthNetworkRetriable(const std::exception_ptr &error);
/// Whether the service gave no answer although the device has a network. A time-out counts.
bool isAuthServerSilent(const std::exception_ptr &error);

/// Words a failure that is no answer of the service: one of this computer, of Apple's window, or of the way there.
std::optional<QString> authObstacleText(const std::exception_ptr &error);
QString authDoorErrorText(const std::exception_ptr &error, SignInWay door);
/// The note that is shown while a failed try is repeated; tries count from 1.
QString authRetryNote(const std::exception_ptr &error, int attempt);
