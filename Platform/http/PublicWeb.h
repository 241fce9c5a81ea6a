#pragma once

#include "Platform/http/Request.h"
#include "Platform/http/Response.h"
#include "Platform/tasks/Task.h"

/// Requests to addresses that a stranger has named, which must not lead into the person's own network.
struct PublicWeb {
    /// Where they go; a test can't listen there, and names another.
    static inline quint16 port = 443;

    /// https on its usual port, without a user or a password.
    static bool isAllowed(const QUrl &url);

    /// One exchange with a host all of whose addresses are public, at just those addresses. A redirect is an answer,
    /// and a body ends after `mostBytes`. Nothing when it is not allowed, fails, or takes longer than its `timeLimit`.
    static Task<std::optional<Response>> send(Request request, qsizetype mostBytes);
};
