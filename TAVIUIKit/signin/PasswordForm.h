#pragma once

#include "Platform/tasks/Task.h"

/// What is typed to sign in with a password, or to open an account with one. Nothing of it is trimmed.
struct PasswordForm {
    QString email, password, confirmPassword, name;

    bool isFormValid(bool forLogin) const;
    /// These sign in or open the account. A form that isn't valid fails with a DoorError that says why.
    Task<> login() const;
    Task<> registerAccount() const;
};
