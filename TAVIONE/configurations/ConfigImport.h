#pragma once

#include "Platform/tasks/Task.h"

struct ConfigImportError : std::exception {
    enum Kind { invalidFormat, alreadyImported };

    explicit ConfigImportError(Kind kind) : kind(kind) {}
    QString errorDescription() const;

    Kind kind;
};

/// Stores what the person has pasted: the address of one of the service's sources, with what that gives, or a
/// tunnel's link. Throws ConfigImportError or APIError, and TaskCancelled when the account changes meanwhile;
/// nothing is stored then.
Task<> importSubscription(QString pasted);
