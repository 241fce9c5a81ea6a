#pragma once

#include "Platform/tasks/Task.h"

/// Where this installation came from. The desktop has no service that tells; the one who packages the program
/// for a campaign puts an "AttributionToken" into its settings.
struct AcquisitionAttribution {
    AcquisitionAttribution();
    static AcquisitionAttribution &shared();

    /// Nothing for an installation without a campaign.
    static std::optional<QString> rawTokenForRegistration();

    /// Tells the service, once for each installation; tries again at the next start when that fails.
    Task<> run(QString deviceId);
    /// Brings token and device id to the service, or throws.
    std::function<Task<>(QString token, QString deviceId)> send;
};
