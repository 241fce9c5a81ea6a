#pragma once

#include "Platform/tasks/TaskOwner.h"
#include "Platform/time/Clock.h"

class VPNManager;

/// Keeps the stored block of entries up to date. No operation throws.
class EntryUpdates {
public:
    explicit EntryUpdates(VPNManager &manager) : manager_(manager) {}

    /// Asks through the tunnel which entries have changed, and moves the tunnel when the service wants that now.
    Task<> entriesUpdated();
    /// Cancels the request for changed entries, once the tunnel is no longer up.
    void cancelEntriesUpdate() { update_.cancel(); }

    /// Asks for the lists that depend on the network. The request goes on when the wait for it is over.
    Task<> fetchNetLists(QString reason, std::optional<Seconds> wait = {});
    bool areNetListsStale() const;

    /// Fetches the block anew before a switch to a location that it doesn't list yet.
    Task<> refreshStaleEntriesBlock(QString group, Seconds budget);

private:
    Task<> askForUpdate();
    Task<> askForNetLists(QString reason);

    VPNManager &manager_;
    Task<> update_, netLists_;
    /// The kind of network that the lists were last asked for.
    std::optional<QString> netListsNet_;
    TaskOwner tasks_;
};
