#pragma once

#include "Platform/log/Logger.h"

/// The log's categories.
struct AppLogger {
    static const Logger app;
    static const Logger api;
    static const Logger auth;
    static const Logger vpn;
    static const Logger ssl;
    static const Logger subscription;
    /// Push messages, notifications, links and analytics.
    static const Logger hosted;
};
