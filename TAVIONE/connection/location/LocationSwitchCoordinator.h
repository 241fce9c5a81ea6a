#pragma once

#include "Platform/tasks/TaskOwner.h"
#include "Platform/time/Clock.h"

#include <QObject>

struct LocationSelectOutcome;

/// Moves the connection to a location that the person picked: tells the service, takes the tunnel down, raises it
/// there and looks where it landed, all within half a minute. A newer pick takes over.
class LocationSwitchCoordinator : public QObject {
    Q_OBJECT

public:
    enum class Phase { idle, checking, disconnecting, notifyingServer, reconnecting };

    static LocationSwitchCoordinator &shared();

    /// Whether a change of location is running. ConnectFlow::isSwitching is another matter.
    bool isSwitching() const { return phase_ != Phase::idle; }
    /// Whether a running switch will raise a tunnel anew. Without one it only tells the service, and one that somebody
    /// has connected since it lowered the old one leaves the rest to them.
    bool movesTunnel() const;
    /// Waits while it does.
    Task<> moveEnded() const;
    Phase phase() const { return phase_; }
    /// Whether the device counted as offline when the latest switch began.
    bool startedOffline() const { return startedOffline_; }

    /// Takes the person's pick, which is a press too: it chooses the account's own source, and moves a tunnel that is
    /// up or on its way. When the pick is taken back, an imported source that it has left is chosen again.
    void pick(const QString &group);
    /// Ends a running switch, because its account has gone.
    void callOff() { task_.cancel(); }
    /// Moves a tunnel that others have raised on the old configuration, because that of the pick has not come yet.
    void followUnappliedPick();
    /// Reports a failed switch when a connect could not write "vpn_config.json", even if no switch is running.
    void handleZuriruMarkerWriteFailure();

Q_SIGNALS:
    void changed();

private:
    struct Run;

    void start(const QString &group, bool wasConnected);

    // The steps of a switch. A step that answers false has ended the run.
    Task<> perform(Run run);
    Task<> switchOver(Run *run);
    Task<> probe(Run *run);
    Task<LocationSelectOutcome> announce(Run *run);
    Task<> fetchForNextStart();
    Task<bool> prefetch(Run *run);
    Task<bool> lower(Run *run);
    Task<> reconnect(Run *run);
    Task<> raise(Run run);
    bool mayGoOn(const Run &run);
    void setPhase(Phase phase);

    // The ways in which a switch ends.
    void confirmSwitch(const Run &run, const std::optional<QString> &detail);
    void failSwitch(const QString &group, const QString &why);
    void reportDeadline(const QString &group) const;
    void revertIfProbeAnswered(const QString &group, const QString &why);
    void revert();
    void returnToSource();

    Phase phase_ = Phase::idle;
    bool startedOffline_ = false;
    /// The latest run has a tunnel to move, unless the person has switched off since.
    bool hasTunnel_ = false;
    int userOffCount_ = 0;
    /// The number of the latest run.
    int generation_ = 0;
    /// The location whose entries answered through the tunnel: only such a choice is put back when the switch fails.
    std::optional<QString> answeredProbe_;
    struct LeftSource {
        QString id;
        /// The one that the tunnel was on, or the next start would have been: another may be chosen for the next press.
        std::optional<QString> inTunnel;
    };
    /// The imported source that the latest pick has left.
    std::optional<LeftSource> leftSource_;
    /// The connection's generation after a run has lowered the tunnel, until one raises it: a duty that a newer
    /// pick inherits.
    std::optional<int> loweredAt_;
    Task<> task_;
    Task<> raising_;
    TaskOwner tasks_;
};

const QStringList &textsOf(LocationSwitchCoordinator::Phase);
