#pragma once

/// A step in the life of the service channel, or a decision of the tunnel, by which the service follows a device.
struct VPNTransition {
    QString event;
    QString stage;
    std::optional<QString> action;
    std::optional<qint64> elapsedSec;
    std::optional<QString> reason;
};

/// Reports it once, with the session as it is at this moment, and waits for no answer.
void postVPNTransition(const VPNTransition &transition);
