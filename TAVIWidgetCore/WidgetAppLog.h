#pragma once

#include "Platform/log/Logger.h"

/// The log's categories for all that feeds the widget.
struct WidgetAppLog {
    static inline const Logger net{"net"};
    static inline const Logger geo{"geo"};
    static inline const Logger app{"app"};
};
