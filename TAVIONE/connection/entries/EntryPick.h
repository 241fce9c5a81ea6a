#pragma once

#include "TAVICore/catalogue/EntryWalk.h"

/// The entry that a connect is to use, and the link that raises a tunnel on it.
struct EntryPick {
    QString uri;
    qint64 entryId = 0;
    /// The version of the block or the reserve list that the entry comes from.
    qint64 version = 0;
    /// The list that the entry comes from: "entries" or "reserve".
    QString from;
    bool h3 = false;
    std::optional<VPNRelay> relay;

    /// Makes the pick for a step; nothing when its address or the credentials don't fit into a link.
    static std::optional<EntryPick> of(const EntryWalk::Step &step, qint64 version,
                                       const VPNEntriesCredentials &credentials);
};
