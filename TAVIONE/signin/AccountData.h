#pragma once

#include "Platform/tasks/TaskOwner.h"
#include "Platform/time/Clock.h"
#include "Platform/values/Observation.h"

// What goes with an account, and what comes with the next. Whatever the first erases and a tunnel needs, the second
// must fetch; everything else is loaded by the screen or the connect that wants it.

/// Erases all that is kept of an account here, except its token and its name, and drops the answers that are on their
/// way to it. For a sign-out and a switch of account. The VPN profile is emptied a moment later: the task tells
/// whether that succeeded.
TaskOwner::Started<bool> forgetAccountData();

/// Fetches the bypass settings and the protection whenever somebody signs in or accounts are merged, and lets a
/// connect wait a few seconds for them. What could not be read is asked for again when a tunnel comes up, and then
/// every minute until it is there.
class AccountArrival {
public:
    AccountArrival();

private:
    void fetchAccountData();
    void fetchWhatIsMissing();

    Timer fetchingAgain_;
    std::vector<Observation> observations_;
    TaskOwner tasks_;
};
