#pragma once

#include "Platform/tasks/Promise.h"
#include "Platform/values/Observation.h"

#include <QObject>

/// Shows the window that explains the VPN permission to whoever must wait for it, and afterwards tells the person when
/// the permission is still missing.
class MacPermissionGateHost : public QObject {
public:
    static MacPermissionGateHost &shared();
    MacPermissionGateHost();

    /// Closes the window as granted, and lets all who wait go on. Closing it in any other way counts as a refusal.
    void complete();
    /// The profile could not be made for another reason than the person's no, which closing the window then isn't
    /// either.
    bool hasFailed = false;

private:
    Task<> presentGateAndWait();
    void windowClosed();
    static void tellIfMissing();

    std::optional<Promise<>> passed_;
    Observation permission_;
    Observation activation_;
};
