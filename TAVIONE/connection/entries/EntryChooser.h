#pragma once

#include "TAVIONE/connection/entries/ChoiceTrial.h"
#include "TAVIONE/connection/entries/EntryPick.h"
#include "TAVIONE/connection/entries/EntryScout.h"
#include "TAVIONE/connection/entries/EntryUpdates.h"
#include "TAVIONE/connection/entries/NodeFailover.h"
#include "TAVIONE/connection/entries/TunnelElsewhere.h"

/// The stored block, while the deployment uses entries: nothing renews what is left from before.
std::optional<VPNEntriesBlock> storedEntries();
bool hasStoredEntriesBlock();
/// Whether one of the entries in the block's order serves the location.
bool entriesBlockContainsGroup(const VPNEntriesBlock &block, const QString &group);

/// Decides which entry a connect tries next, and remembers which one the latest has taken.
class EntryChooser {
public:
    explicit EntryChooser(VPNManager &manager);

    /// Probes entries outside of a connect.
    EntryScout scout;
    /// Keeps the stored block up to date.
    EntryUpdates updates;
    /// Knows the node that the tunnel is on, and where to go when it is down.
    NodeFailover node;
    /// Knows whether the chosen location may be given up.
    ChoiceTrial trial;
    /// Deals with a tunnel that has come up, but not at the chosen location.
    TunnelElsewhere elsewhere;

    /// The stored block, unless the connection runs on a source of the person's choice.
    std::optional<VPNEntriesBlock> currentEntriesBlock() const;
    /// The entry that a walk would begin with. Changes nothing.
    std::optional<EntryPick> currentEntryPick() const;
    /// The entry of the latest connect.
    std::optional<VPNEntry> currentEntry() const;
    /// The location of the latest connect's entry, or else of the applied host.
    std::optional<QString> currentGroup() const;

    const std::optional<EntryWalk> &entryWalk() const { return walk_; }
    /// Forgets the walk, and what it has shown of the chosen location.
    void dropWalk();
    /// Forgets what held for one burst only. Without a tunnel, the next start by others is at the chosen location.
    void burstEnded(bool hasTunnel);
    /// Offers the latest step once more, if it was a plain direct one.
    bool retryStalled() { return walk_ && walk_->retryStalled(); }
    /// Offers the latest step again without blaming its entry, because we or the network cut it short.
    void repeatStep();
    /// Does the same for a step that ended for an unclear reason or with one of our processes, but only once.
    void repeatStepOnce();
    void setEntrySwitchInFlight(bool inFlight);
    /// Tells the manager whether the person is to see "connecting" between two attempts.
    void refreshWalkingFlag();

    /// Plans the walk, and probes its untried steps in waves until one answers.
    Task<> probeEntriesBeforeConnect();
    /// Takes the walk's next step.
    std::optional<EntryPick> nextEntryPick();

    /// Records the entry that the latest connect has taken, or that it took none.
    void notePick(const std::optional<EntryPick> &pick);
    std::optional<qint64> lastConnectEntryId() const;
    /// The entry that the tunnel started on, perhaps by itself; failing that, the latest connect's.
    std::optional<qint64> runningEntryId() const;
    std::optional<VPNRelay> lastConnectRelay() const { return lastPick_ ? lastPick_->relay : std::nullopt; }
    std::optional<QString> lastConnectRelaySNI() const;
    const QJsonObject &lastConnectStepFields() const { return stepFields_; }
    QJsonObject lastConnectEntryFields() const;

    /// Points the lowered tunnel at this source, so that the widget and on-demand raise it there too.
    void pointAtSource(const std::optional<QString> &source);
    /// Does so if the latest connect had another source.
    void followSource(const std::optional<QString> &source);
    /// Once the VPN is off. Without a chosen location, the next start by others is also where the attempts have begun
    /// that just failed or were called off, and not where they ended.
    void followChosenSource();
    /// Called before an attempt or a switch of ours writes what the next start raises.
    void noteBeginning();
    void tunnelStood();
    /// Points the lowered tunnel at the chosen location, so that the widget and on-demand raise it there too.
    void pointAtChosenLocation();
    /// Blames the latest connect's entry for a tunnel that ended before it was up, unless a process of ours died.
    void startFailed();
    /// The latest tunnel has failed where it was. If that is the chosen location, it had its try.
    void noteLocationTried();
    /// Marks an entry that was found to be down, unless the device has no network.
    void markDown(qint64 id);
    /// Marks the tunnel's entry as failed, so that the next connect takes another. False when it runs on none.
    bool recoverFromEntryDown(const QString &reason, QJsonObject fields = {});
    /// Forgets all that belongs to the person who was signed in.
    void erase();

private:
    void setWalk(std::optional<EntryWalk> walk);
    EntryWalk::Circumstances circumstances(const VPNEntriesBlock &block) const;
    std::optional<EntryWalk::Step> nextStepOf(const EntryWalk &walk) const;
    bool planEntriesWalk();
    Task<> askForReserve();
    void appendReserveEntries();
    bool leavesChoice(const EntryWalk::Step &step) const;
    Task<> probeInWaves();
    Task<> waitForUplink();
    void noteStep(const EntryWalk::Step &step);
    void reportLeavingChoice(const EntryWalk::Step &step) const;
    void returnToBeginning();
    void pointAt(const std::optional<EntryPick> &pick);

    VPNManager &manager_;
    std::optional<EntryWalk> walk_;
    /// The entries whose direct route had failed when the walk was planned.
    QSet<qint64> walkDirectFailed_;
    /// The age in seconds of the pre-probe whose answers the walk began with.
    std::optional<int> preProbeAge_;
    bool entrySwitchInFlight_ = false;
    /// What the next start would have raised before the attempts since a tunnel has stood.
    std::optional<QString> beginning_;
    /// Those attempts have led to a tunnel that carries traffic, and is not lost again.
    bool hasArrived_ = false;
    std::optional<EntryPick> lastPick_;
    QJsonObject stepFields_;
};
