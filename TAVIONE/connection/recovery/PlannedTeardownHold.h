#pragma once

#include "Platform/time/Clock.h"

class VPNManager;

/// While the tunnel moves to another node by itself, it is down for a moment: that shows as "connecting", and is
/// neither an attempt nor a failure.
class PlannedTeardownHold {
public:
    explicit PlannedTeardownHold(VPNManager &manager) : manager_(manager) {}

    /// Whether the tunnel has announced a move to another node in the last two minutes.
    static bool readPlannedTeardown(bool consume);

    /// Shows a tunnel that went down as "connecting" if that was planned, and as "disconnected" otherwise.
    void beginPlannedTeardownHold(bool planned);
    void endPlannedTeardownHold(const QString &reason);
    bool isPlannedTeardownHold() const { return isHolding_; }

private:
    void expire();

    VPNManager &manager_;
    bool isHolding_ = false;
    Timer expiry_;
};
