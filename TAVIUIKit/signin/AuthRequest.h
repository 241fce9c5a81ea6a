#pragma once

#include "Platform/tasks/Task.h"

/// How a door's request meets a service that doesn't answer. Each has a second try, and a last one on the way that
/// AuthHooks finds, if mayFindWay().
enum class AuthManner {
    /// Shows its retries and its search for another way on the wait card.
    door,
    /// Works like `door`, but looks first whether the direct way is worth trying.
    probing,
    /// Shows nothing, has more patience, and doesn't ask a silent service twice.
    quiet,
};

/// Whether a door may look for a way to the service. For somebody who is signed in it only sends its request: finding a
/// way could cut their tunnel, or switch the VPN on.
bool mayFindWay();

/// Makes the request, up to three times and each against a limit. A time-out is thrown as a network error.
Task<> runAuthRequest(AuthManner manner, std::function<Task<>()> request);

template <class Reply> Task<Reply> authReply(AuthManner manner, std::function<Task<Reply>()> request)
{
    Reply reply;
    co_await runAuthRequest(manner, [&]() -> Task<> { reply = co_await request(); });
    co_return reply;
}

/// Throws the network error of a door that has found no way to the service.
[[noreturn]] void throwNoRoute();
