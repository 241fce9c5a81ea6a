#pragma once

#include "TAVIONE/connection/entries/EntryPick.h"
#include "TAVIONE/connection/entries/EntryScout.h"
#include "TAVIONE/connection/entries/EntryUpdates.h"
#include "TAVIONE/connection/entries/NodeFailover.h"

/// Whether entries are in use, and a block of them is stored.
bool hasStoredEntriesBlock();
/// Whether one of the entries in the block's order serves the location.
bool entriesBlockContainsGroup(const VPNEntriesBlock &block, const QString &group);

/// Decides which entry a connect tries next, and remembers which one the latest has taken.
class EntryChooser {
public:
    explicit EntryChooser(VPNManager &manager);

    /// Probes outside of a connect.
    EntryScout scout;
    /// News of the stored block.
    EntryUpdates updates;
    /// The node that the tunnel is on, and where to go when it is down.
    NodeFailover node;

    /// The stored block, unless the connection runs on a source of the person's choice.
    std::optional<VPNEntriesBlock> currentEntriesBlock() const;
    /// The entry that a walk would begin with. Changes nothing.
    std::optional<EntryPick> currentEntryPick() const;
    /// The entry of the latest connect, and its location or that of the applied host.
    std::optional<VPNEntry> currentEntry() const;
    std::optional<QString> currentGroup() const;

    const std::optional<EntryWalk> &entryWalk() const { return walk_; }
    void dropWalk() { setWalk({}); }
    /// Offers the latest step once more, if it was a plain direct one.
    bool retryStalled() { return walk_ && walk_->retryStalled(); }
    bool entrySwitchInFlight() const { return entrySwitchInFlight_; }
    void setEntrySwitchInFlight(bool inFlight);
    /// Tells the manager whether the person is to see "connecting" between two attempts.
    void refreshWalkingFlag();

    /// Plans the walk, and probes its untried steps in waves until one answers.
    Task<> probeEntriesBeforeConnect();
    /// Takes the walk's next step.
    std::optional<EntryPick> nextEntryPick();

    /// What the latest connect has taken; nothing when it did without an entry.
    void notePick(const std::optional<EntryPick> &pick);
    std::optional<qint64> lastConnectEntryId() const;
    /// That of the tunnel, which may have risen by itself.
    std::optional<qint64> runningEntryId() const;
    std::optional<VPNRelay> lastConnectRelay() const { return lastPick_ ? lastPick_->relay : std::nullopt; }
    std::optional<QString> lastConnectRelaySNI() const;
    const QJsonObject &lastConnectStepFields() const { return stepFields_; }
    QJsonObject lastConnectEntryFields() const;

    /// While the tunnel is down: the widget and on-demand are to raise it in the chosen location too.
    void pointAtChosenLocation();
    /// For a tunnel that has come up: forgets the person's choice when the walk had to leave that location.
    void dropChoiceIfRaisedElsewhere();
    /// Marks the tunnel's entry as failed, so that the next connect takes another. False when it runs on none.
    bool recoverFromEntryDown(const QString &reason, QJsonObject fields = {});
    /// Forgets all that belongs to the person who was signed in.
    void erase();

private:
    void setWalk(std::optional<EntryWalk> walk);
    EntryWalk::Circumstances circumstances(const VPNEntriesBlock &block) const;
    bool planEntriesWalk();
    Task<> askForReserve();
    void appendReserveEntries();
    Task<> probeInWaves();
    void noteStep(const EntryWalk::Step &step);
    void noteLocationMove(const EntryWalk::Step &step);

    VPNManager &manager_;
    std::optional<EntryWalk> walk_;
    /// The direct failures that the walk was planned with, and the age of the answers that it began with.
    QSet<qint64> walkDirectFailed_;
    std::optional<int> preProbeAge_;
    bool entrySwitchInFlight_ = false;
    /// The chosen location, once the walk has left it.
    std::optional<QString> leftGroup_;
    std::optional<EntryPick> lastPick_;
    QJsonObject stepFields_;
};
