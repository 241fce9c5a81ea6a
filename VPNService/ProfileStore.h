#pragma once

#include "Platform/time/Clock.h"
#include "Platform/vpn/VPNMessages.h"

/// The brand's profiles, in one file for their owner only. What can't be read or written throws VPNError, and
/// changes nothing but a switch-off and the erasure of keys from a configuration: those hold in memory, and are written
/// as soon as the file takes them.
class ProfileStore {
public:
    static constexpr auto retryPeriod = 60s;

    /// The oldest first.
    const QList<StoredProfile> &all();
    std::optional<StoredProfile> find(const QString &id);

    /// Takes the place of the one with its id, or comes last. Doesn't fail where all that changes is that the profile
    /// is disarmed or disabled.
    void put(const StoredProfile &profile);
    void remove(const QString &id);
    /// Tries to write what the file has refused. Never throws.
    void catchUp();

    static QString path();

private:
    bool write(const QList<StoredProfile> &profiles);
    void keepWhatIsTakenBack(const StoredProfile &wanted);

    std::optional<QList<StoredProfile>> profiles_;
    /// Runs while the file is behind.
    std::optional<Timer> retry_;
};
