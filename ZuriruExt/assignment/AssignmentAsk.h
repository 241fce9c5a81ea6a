#pragma once

#include "TAVICore/tunnel/ZuriruRequests.h"

/// What the service says to the cheap question whether this device is on the right node.
struct AssignmentAnswer {
    /// `missing` is a service that doesn't know the question.
    enum Kind { verdict, missing, failed, unauthorized };
    Kind kind;
    QString group;
    bool refetchConfig = false;
    /// "now" or "next".
    std::optional<QString> reconnect;
    QString reason;
};

/// Asks, and takes in what else the reply tells: the policy, the location of our host, the version of the locations.
Task<AssignmentAnswer> askAssignment(ZuriruRequests service, ClientPolicy::Log log);
/// After several answers of `missing` the question is not put for some hours.
bool isAssignmentLatchedOff();

/// Pauses the questions for half an hour, and leaves the application word to refresh the token.
void noteTokenRejected(const ClientPolicy::Log &log);
bool isTokenRejected();
