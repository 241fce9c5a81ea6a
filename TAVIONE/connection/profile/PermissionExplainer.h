#pragma once

#include "Platform/tasks/Promise.h"
#include "Platform/tasks/TaskOwner.h"

/// The system's question for the VPN permission never comes out of the blue: the application explains it first.
class PermissionExplainer {
public:
    struct Hook {
        /// Shows the explanation, and ends when the person has gone through it; throws VPNManagerError when
        /// they close it.
        std::function<Task<>()> explain;
        /// Called when nobody waits for the explanation any more.
        std::function<void()> abandon;
    };
    void install(Hook hook);

    /// No explanation is needed: there is a profile, or the explanation itself is asking for one.
    bool explainerAccepted = false;

    /// Shows the explanation if it is needed, and waits for the person. True when the system may ask now.
    Task<bool> awaitExplainer();

private:
    Task<bool> isNeedless();
    void abandon();

    Hook hook_;
    Promise<> installed_;
    Task<> explaining_;
    int waiters_ = 0;
    TaskOwner tasks_;
};

/// Whether the VPN service has a profile of ours; nothing when it can't say.
Task<std::optional<bool>> systemHasVPNProfiles();
