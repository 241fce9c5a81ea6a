#pragma once

#include "Platform/tasks/Task.h"

/// Waits for a running task, but two minutes at most. False when it still runs then; it goes on either way.
Task<bool> waitForTaskWithDeadline(Task<> task);
