#pragma once

#include "Platform/time/Clock.h"
#include "ZuriruExt/assignment/DirectReturnWatch.h"

class ZuriruRequests;

/// Asks the service every few minutes which node this device should be on, and stores another one for the next start,
/// or drops the tunnel for it. It polls for as long as it lives; an answer that comes later is nobody's.
class AssignmentPoller {
public:
    explicit AssignmentPoller(AssignmentHooks hooks);

private:
    void schedule(bool firstPoll);
    void checkPeriod();
    void tick();
    bool mayPoll() const;
    Task<> pollOnce(ZuriruRequests service);
    Task<> askConfig(ZuriruRequests service, std::optional<QString> reconnect, bool fromMissing);
    bool isMoved(const QJsonObject &reply) const;
    void applyAssignedConfig(const QString &config, const QString &reconnect);
    void log(const QString &line) const { hooks_.log("AssignmentPoller: " + line); }

    AssignmentHooks hooks_;
    DirectReturnWatch directReturn_;
    /// The pause between two asks, before it is jittered.
    Seconds period_{};
    Timer timer_;
    std::optional<Task<>> poll_;
    QString raisedHashAtTickStart_;
    TaskOwner tasks_;
};
