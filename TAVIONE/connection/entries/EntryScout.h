#pragma once

#include "Platform/tasks/TaskOwner.h"
#include "TAVICore/catalogue/EntryWalk.h"

class VPNManager;

/// Learns ahead of a connect which entries of a location answer, so that the walk begins with one of them.
class EntryScout {
public:
    explicit EntryScout(VPNManager &manager) : manager_(manager) {}

    /// What is known of failed entries, for a walk to the chosen location on this kind of network.
    static EntryWalk::Circumstances circumstances(const VPNEntriesBlock &block, const QString &net);

    /// Probes the chosen location while the tunnel is down, a moment after the last of several calls.
    void restartPreProbe(const QString &reason);
    void dropPreProbe() { preProbe_.reset(); }

    enum class Verdict { Answers, Dead, Unknown };
    /// Has the running tunnel probe a location, up to the steps of this tier. The more there are, the longer it takes.
    Task<Verdict> probeLocationFromZuriru(QString group, EntryWalk::Tier last = EntryWalk::Picked);
    void dropSwitchProbe() { switchProbe_.reset(); }

    struct LocationProbe {
        std::optional<QString> iface;
        qsizetype ok = 0, late = 0, total = 0;
    };
    /// The counts of the latest location probe that the tunnel replied to.
    std::optional<LocationProbe> lastLocationProbe;

    /// Hands a new walk the good answers that still hold. Gives the pre-probe's age in seconds, if it was used.
    std::optional<int> seed(EntryWalk &walk, const QString &net);

private:
    struct Answers {
        QString group;
        QString net;
        QList<EntryProbe::Answer> answers;
        Seconds at{};
    };
    Task<> preProbeEntries(QString reason);
    bool isIdle() const;

    VPNManager &manager_;
    std::optional<Answers> preProbe_, switchProbe_;
    TaskOwner tasks_;
};
