#pragma once

/// The state of the connection, as the whole application shows it.
struct VPNStatus {
    enum State { disconnected, connecting, connected, disconnecting, error };

    State state = disconnected;
    /// What went wrong, for the person.
    QString message;

    bool operator==(const VPNStatus &) const = default;
    bool operator==(State other) const { return state == other; }
};
