#pragma once

#include "Platform/tunnel/ExtensionMessages.h"
#include "Platform/values/Observation.h"

/// The service's hold on a running extension, which ends with it on the spot.
class ExtensionLine {
public:
    virtual ~ExtensionLine() = default;
    virtual void send(const ExtensionOrder &order) = 0;

    Observers<ExtensionReport> reports;
    /// It has died, or could not be started.
    Observers<> end;
};

using LaunchExtension = std::function<std::unique_ptr<ExtensionLine>(const QString &provider)>;
