#pragma once

#include "Platform/tasks/TaskOwner.h"
#include "Platform/values/Observation.h"

/// Keeps the person's own address and place up to date (ClientPublicIP, PublicIPGeoCache).
class UserGeoRefresher {
public:
    static UserGeoRefresher &shared();

    /// At launch: tells both how to recognise the tunnel, refreshes, and looks again whenever the person comes back.
    void install();

    /// Finds address and place anew, unless that is under way, and posts PublicIPGeoCacheUpdated. Nobody needs to wait.
    TaskOwner::Started<void> refresh(const QString &reason);
    /// The address alone, unless it is recent. Does nothing before install().
    void detectIfNeeded();

private:
    Task<> run(QString reason);

    bool isInstalled_ = false;
    bool isRefreshing_ = false;
    Observation activations_;
    TaskOwner tasks_;
};
