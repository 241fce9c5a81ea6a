#pragma once

/// Why the service channel is raised while the person waits.
struct RestrictedRegionReason {
    enum Kind { custom, authBootstrap, subscriptionRefresh, repairButton, subscriptionRecovery };

    Kind kind = authBootstrap;
    /// The subtitle of a custom reason.
    QString customKey;

    bool operator==(const RestrictedRegionReason &) const = default;
};

/// How far the raising of the service channel has come, for the screen that shows it.
struct RestrictedRegionState {
    /// From 0 to 1.
    double progress = 0;
    QString statusKey = "init_preparing";
    /// Texts, not keys.
    QStringList completedSteps;
    RestrictedRegionReason reason;

    bool operator==(const RestrictedRegionState &) const = default;
};
