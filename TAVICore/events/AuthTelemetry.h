#pragma once

#include "TAVICore/events/ErrorReason.h"

/// Thrown where "Sign in with Apple" itself fails, before the service has a say.
class AppleSignInError : public std::exception, public HasReason {
public:
    enum Code { Cancelled, Failed };
    explicit AppleSignInError(Code code) : code(code) {}
    const char *what() const noexcept override { return "Sign in with Apple failed"; }
    QString reason() const override { return code == Cancelled ? "cancelled" : "apple_failed"; }

    Code code;
};

/// Sorts the errors of a sign-in for reports.
struct AuthTelemetry {
    static QString failureReason(const std::exception_ptr &error) { return reasonOf(error); }
    /// The person closed Apple's window.
    static bool isUserCancelled(const std::exception_ptr &error);
    static bool isAppleDoorFailure(const std::exception_ptr &error);
};
