#pragma once

#include "Platform/tasks/Task.h"

/// Mends a broken set-up on request: reaches the service, through the service channel where its gate allows, signs
/// the device in if nobody is, and moves the tunnel onto the person's own configuration.
struct VPNRepairService {
    /// Who asked for the repair; the steps are the same for all.
    enum class RepairSource { automatic, settings, configsFallback };
    /// A repair that has raised the service channel succeeds only with the person's own tunnel up.
    enum class RepairOutcome { success, failedToConnect };

    /// Runs a repair, or joins the running one: a second would take down the tunnel that the first waits for.
    static Task<RepairOutcome> run(RepairSource source);
    /// Signs in with the device's identity, unless the person has signed out. A failure is logged.
    static Task<> refreshAuth();
};

const QStringList &textsOf(VPNRepairService::RepairSource);
