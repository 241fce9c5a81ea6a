#pragma once

#include "Platform/tasks/Task.h"
#include "Platform/values/Observation.h"

/// No push service reaches this desktop.
struct PushUnsupported : std::runtime_error {
    PushUnsupported() : runtime_error("this desktop has no push service") {}
};

/// The system's service that brings a server's messages to the application. This desktop has none, so registering
/// fails and nothing arrives; a test provides a TestPushService, which delivers.
class PushService {
public:
    static PushService &shared();
    virtual ~PushService() = default;

    /// Returns the token by which a server addresses this installation. Throws std::runtime_error.
    virtual Task<QByteArray> registerDevice();
    Observation observeMessages(Observers<QJsonObject>::Function observer);
    /// Tells which message's notification the person has clicked.
    Observation observeTaps(Observers<QJsonObject>::Function observer);

protected:
    Observers<QJsonObject> messages_, taps_;
};
