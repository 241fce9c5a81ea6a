#pragma once

#include "Platform/vpn/VPNMessages.h"

/// The brand's profiles, in one file for their owner only. What can't be read or written throws VPNError, and
/// changes nothing.
class ProfileStore {
public:
    /// The oldest first.
    const QList<StoredProfile> &all();
    std::optional<StoredProfile> find(const QString &id);

    /// Takes the place of the one with its id, or comes last.
    void put(const StoredProfile &profile);
    void remove(const QString &id);

    static QString path();

private:
    void write(const QList<StoredProfile> &profiles);

    std::optional<QList<StoredProfile>> profiles_;
};
