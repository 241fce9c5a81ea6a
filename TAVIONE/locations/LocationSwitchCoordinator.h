#pragma once

#include "Platform/tasks/TaskOwner.h"

#include <QObject>

/// Moves the connection to a location that the person picked: tells the service, takes the tunnel down, raises it
/// there and looks where it landed, all within half a minute. A newer pick takes over.
class LocationSwitchCoordinator : public QObject {
    Q_OBJECT

public:
    enum class Phase { idle, checking, disconnecting, notifyingServer, reconnecting };

    static LocationSwitchCoordinator &shared();

    bool isSwitching() const { return phase_ != Phase::idle; }
    Phase phase() const { return phase_; }
    /// Whether the device counted as offline at the latest start.
    bool startedOffline() const { return startedOffline_; }

    /// After VPNLocationService::recordSelection(). `wasConnected` is true for connecting too.
    void start(const QString &group, bool wasConnected);
    /// A connect could not write "vpn_config.json", during a switch or not.
    void handleZuriruMarkerWriteFailure();
    /// At launch: restores the wish to be connected when the last process ended in the middle of a switch.
    static void restoreAfterInterruptedSwitch();

Q_SIGNALS:
    void changed();

private:
    Phase phase_ = Phase::idle;
    bool startedOffline_ = false;
    TaskOwner tasks_;
};

const QStringList &textsOf(LocationSwitchCoordinator::Phase);
