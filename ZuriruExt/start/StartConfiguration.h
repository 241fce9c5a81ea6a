#pragma once

#include "Platform/vpn/TunnelValues.h"
#include "TAVICore/tunnel/TunnelRecords.h"

struct VPNSettings;

/// The configuration that a start raises, and how it came to it.
struct StartConfiguration {
    QString config;
    /// The service's assignment that this start tries, with this attempt counted.
    std::optional<PendingAssignment> assignment;
    /// "app_config", "entry_replaced" or "profile_fallback".
    QString cause = "app_config";
    /// The address in use of a start on demand, to be confirmed when the tunnel stays up.
    std::optional<QString> systemStartAddr;
    /// In seconds since 1970.
    double chosenAt = 0;

    /// Begins with what the application stored, and lets the service's assignment, the window of the service
    /// channel, recent failures and the memory of starts on demand change it. Throws VPNError when there is nothing
    /// that may be raised.
    static StartConfiguration choose(const VPNSettings &profile, const TunnelOptions &options, bool isAppStart);

    /// Tell the assignment, if there is one, how its attempt has ended.
    void noteAssignmentApplied() const;
    void noteAssignmentFailed() const;

private:
    void takePendingAssignment();
    void keepToChannelWindow(bool hasOptions);
    void leaveFailedEntry();
    void chooseRoute(bool isAppStart);
};
