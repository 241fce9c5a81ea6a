#pragma once

#include "Platform/tasks/TaskOwner.h"
#include "Platform/values/Observation.h"

/// Keeps the person's own address and place up to date (ClientPublicIP, PublicIPGeoCache).
class UserGeoRefresher {
public:
    static UserGeoRefresher &shared();

    /// Tells ClientPublicIP and PublicIPGeoCache how to recognise the tunnel, refreshes them, and looks at the address
    /// again whenever the person comes back. Called once, at launch.
    void install();

    /// Finds address and place anew, unless that is under way, and posts PublicIPGeoCacheUpdated. Nobody needs to wait.
    TaskOwner::Started<void> refresh(const QString &reason);
    /// Finds the address anew, but not the place, unless it is recent. Does nothing before install().
    void detectIfNeeded();

private:
    Task<> run(QString reason);

    bool isInstalled_ = false;
    bool isRefreshing_ = false;
    Observation activations_;
    TaskOwner tasks_;
};
