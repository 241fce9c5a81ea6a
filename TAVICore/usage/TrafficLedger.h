#pragma once

/// The app group's record of traffic, as far as the application writes it.
struct TrafficLedger {
    /// Whose traffic is counted from now on. What else the ledger holds stays.
    static void setUser(std::optional<qint64> id);
};
