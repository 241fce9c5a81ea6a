#pragma once

#include "Platform/tasks/Task.h"

/// Brings a report to the service even when the first calls fail: it waits 2 s before the second, then 8 s,
/// 32 s and so on. False when every attempt failed; the report is lost then.
Task<bool> deliverWithRetry(QString label, int attempts, std::function<Task<>()> operation);
