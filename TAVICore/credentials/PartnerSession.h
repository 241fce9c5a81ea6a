#pragma once

#include "Platform/tasks/Task.h"

/// Thrown when a partner's service gave no token; without a status when it didn't answer at all.
struct PartnerSessionError : std::exception {
    explicit PartnerSessionError(std::optional<int> lastStatus = {}) : lastStatus(lastStatus) {}
    const char *what() const noexcept override { return "the partner's service gave no login token"; }

    /// Whether it may answer later, so that the session is worth keeping.
    bool isPassing() const { return !lastStatus || *lastStatus == 408 || *lastStatus == 429 || *lastStatus >= 500; }

    std::optional<int> lastStatus;
};

/// The sign-in of a brand whose people have their accounts with a partner.
struct PartnerSession {
    static PartnerSession &shared();

    /// A new token to sign in with. Tries again for a while before it gives up.
    Task<QString> renewLoginToken();

    /// How the brand's partner is asked for a token. Throws PartnerSessionError.
    std::function<Task<QString>()> requestLoginToken;
};
