#pragma once

#include "Platform/tasks/TaskOwner.h"

class VPNManager;

/// Posted when a tunnel has come up, but not at the chosen location, which didn't answer.
struct ChoiceMissed {
    QString text;
};

/// Decides what becomes of a tunnel that is up, but not at the location that the person chose: it goes back there, or
/// the choice is dropped.
class TunnelElsewhere {
public:
    explicit TunnelElsewhere(VPNManager &manager) : manager_(manager) {}

    struct Elsewhere {
        QString chosen, place;
        /// The service has closed the chosen location, at least to this person. Otherwise it didn't answer.
        bool isClosed = false;
        /// For the person.
        QString text() const;
    };
    /// Where the tunnel is, when that is not the chosen location.
    std::optional<Elsewhere> elsewhere() const;

    /// The tunnel goes back to the chosen location once, if that was left untried; otherwise the person is told.
    void cameUp(const Elsewhere &missed);
    /// Drops the person's choice when the tunnel stands elsewhere, and that location was lost on a network that works.
    void tunnelStood();
    /// Tells the person of a choice that the service has closed, if the tunnel that is up is elsewhere.
    void tellOfClosedChoice();
    /// Tells the person that a location which they had chosen is closed to them, and where the tunnel is instead.
    void tellClosed(const QString &group);

private:
    Task<> goBackUnlessDead(QString group, int generation);

    VPNManager &manager_;
    TaskOwner tasks_;
};
