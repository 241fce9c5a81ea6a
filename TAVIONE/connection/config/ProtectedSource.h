#pragma once

#include "Platform/tasks/Task.h"

// The protected source is the account's own source of configurations. These put it in order when a session begins.

/// Makes a missing protected source from the service channel's configuration, if the channel's gate allows.
void ensureProtectedSource();
/// Points an existing protected source at the account's own subscription, unless a block of entries is stored. Never
/// throws: without an answer the source stays as it is.
Task<> upgradeProtectedSubscriptionFromAPI();
/// Points the protected source at the account's own subscription, making the source if there is none. Returns why the
/// service named no subscription, or null.
Task<std::exception_ptr> fetchProtectedSource();
