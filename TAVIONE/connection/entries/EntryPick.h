#pragma once

#include "TAVICore/catalogue/EntryWalk.h"

/// The entry that a connect is to use, and the link that raises a tunnel on it.
struct EntryPick {
    QString uri;
    qint64 entryId = 0;
    /// Of the block, or of the reserve list.
    qint64 version = 0;
    /// "entries" or "reserve".
    QString from;
    bool h3 = false;
    std::optional<VPNRelay> relay;

    /// Nothing when the step's address or the credentials don't fit into a link.
    static std::optional<EntryPick> of(const EntryWalk::Step &step, qint64 version,
                                       const VPNEntriesCredentials &credentials);
};
