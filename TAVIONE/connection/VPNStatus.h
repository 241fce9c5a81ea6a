#pragma once

/// The state of the connection, as the whole application shows it.
struct VPNStatus {
    enum State { disconnected, connecting, connected, disconnecting, error };

    VPNStatus(State state = disconnected, QString message = {}) : state(state), message(std::move(message)) {}

    State state;
    /// What went wrong, for the person.
    QString message;

    /// A tunnel is up, or on its way up.
    bool isActive() const { return state == connecting || state == connected; }
    /// Nothing is up, and nothing on its way up or down.
    bool isDown() const { return state == disconnected || state == error; }

    /// The state's name, for events: "connecting".
    QString label() const;
    /// The status as text for logs: "Connecting...", "Error: …".
    QString displayText() const;

    bool operator==(const VPNStatus &) const = default;
    bool operator==(State other) const { return state == other; }
};
