#pragma once

#include "Platform/tasks/TaskOwner.h"
#include "Platform/time/Clock.h"

class VPNManager;

/// Takes in the policy values that came with a reply of the service.
void absorbPolicy(const QJsonObject &policy);

/// Asks the service now and then whether the device still belongs on its node, and moves it when it doesn't.
class AssignmentCheck {
public:
    explicit AssignmentCheck(VPNManager &manager) : manager_(manager) {}

    /// Starts the check, unless there was one lately and it isn't forced.
    void checkAssignment(const QString &reason, bool force);
    /// Raises the tunnel anew because the service wants it elsewhere, as far as the hourly budget allows.
    void remoteServerChangeRequested(const QString &trigger);

private:
    Task<> check(QString reason);
    Task<> adoptAssignedConfig(QString reason, bool movesNow);
    Task<> applyRemoteServerChange(QString trigger);

    VPNManager &manager_;
    std::optional<Seconds> checkedAt_;
    bool isChecking_ = false;
    bool isApplying_ = false;
    TaskOwner tasks_;
};
