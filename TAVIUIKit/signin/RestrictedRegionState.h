#pragma once

/// Why the service channel is raised while the person waits.
struct RestrictedRegionReason {
    enum Kind { custom, authBootstrap, subscriptionRefresh, repairButton, subscriptionRecovery };

    Kind kind = authBootstrap;
    /// The text key of a custom reason's subtitle.
    QString customKey;

    bool operator==(const RestrictedRegionReason &) const = default;
};

/// How far the raising of the service channel has come, for the screen that shows it.
struct RestrictedRegionState {
    /// The progress from 0 to 1.
    double progress = 0;
    QString statusKey = "init_preparing";
    /// The steps that are done, as translated texts rather than keys.
    QStringList completedSteps;
    RestrictedRegionReason reason;

    bool operator==(const RestrictedRegionState &) const = default;
};
