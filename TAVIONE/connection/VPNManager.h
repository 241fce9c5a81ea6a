#pragma once

#include "Platform/values/Published.h"
#include "TAVIONE/connection/VPNStatus.h"

/// The application's connection, so far only what the shell needs of it: nothing connects yet.
class VPNManager {
public:
    static VPNManager &shared();
    virtual ~VPNManager() = default;

    Published<VPNStatus> status;

    /// Starts taking the tunnel down; the status tells when that is done.
    virtual void disconnect(bool userInitiated);
};
