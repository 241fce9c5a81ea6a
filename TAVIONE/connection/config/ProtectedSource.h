#pragma once

#include "Platform/tasks/Task.h"

// The account's own source of configurations, as a session that begins puts it in order.

/// Where there is none, the service channel's configuration stands in for it, if the channel's gate allows.
void ensureProtectedSource();
/// Points it at the account's own subscription. Never throws: without an answer it stays as it is.
Task<> upgradeProtectedSubscriptionFromAPI();
/// The same whatever is stored, and makes the source if there is none. False when the service named no subscription.
Task<bool> fetchProtectedSource();
