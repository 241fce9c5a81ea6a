#pragma once

#include "Platform/tasks/Task.h"

/// What is typed to sign in with a password, or to open an account with one. Nothing of it is trimmed.
struct PasswordForm {
    QString email, password, confirmPassword, name;

    bool isFormValid(bool forLogin) const;
    /// Doors like those of Doors.h. A form that isn't valid fails with the line that says why.
    Task<> login() const;
    Task<> registerAccount() const;
};
