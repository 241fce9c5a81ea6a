#pragma once

#include "TAVICore/catalogue/EntryProbe.h"

/// One connect's way through the entries: every address that may carry the tunnel, in the order in which
/// they are worth trying, and what probes and attempts have shown of them so far. A plain value.
class EntryWalk {
public:
    enum Tier { Picked = 1, PickedViaRu, Remembered, Others, ViaRu, Reserve };

    struct Step {
        VPNEntry entry;
        QString address;
        bool h3 = false;
        bool reserve = false;
        int tier = Others;
        std::optional<VPNRelay> relay;
        /// Has failed lately, and not carried a tunnel since: it comes after all that haven't.
        bool hasFailed = false;

        /// The key of VPNEntries::goodStepKey(), and what a probe's answer names: the address and the server name.
        QString key, probeKey;
        void makeKeys();
    };

    /// What is known when a walk is planned.
    struct Circumstances {
        /// The location that the person chose; none for the automatic choice.
        std::optional<QString> group;
        /// The location that the service assigned.
        std::optional<QString> home;
        /// Keys of steps that carried a tunnel on this network.
        QStringList remembered;
        /// When an entry failed last on any way, and when over a relay.
        QHash<qint64, double> failedAt;
        QHash<qint64, double> failedOverRelay;
        QSet<qint64> failedH3;
        QSet<QString> failedRelay;
        std::optional<QString> net;
        /// Whether the chosen location may be used.
        bool pickAllowed = false;
        /// When the direct way to an entry failed last.
        QHash<qint64, double> directFailed;
        QHash<QString, double> goodAt;
        /// How long a step over a relay stays remembered, in seconds; none for ever.
        std::optional<double> relayTtl;
        double now = 0;
    };
    static EntryWalk plan(const VPNEntriesBlock &block, const Circumstances &circumstances);

    const std::vector<Step> &plan() const { return plan_; }
    qint64 blockV = 0;
    qint64 reserveV = 0;
    /// The location asked for, lower-cased, and the one that is walked first.
    std::optional<QString> group;
    std::optional<QString> current;
    QSet<qint64> directBlocked;
    QSet<QString> tried;
    QSet<QString> retried;
    std::optional<QString> probeInterface;
    std::optional<QString> blockedBy;
    /// Steps over relays that are being emptied, and that others made needless.
    int relayDrainSkipped = 0;

    /// The untried steps to probe next: at most perSNI for one server name, and limit in all.
    std::vector<Step> toProbe(int perSNI, int limit) const;
    /// For EntryProbe::run().
    static QList<EntryProbe::Target> targets(const std::vector<Step> &steps);
    void noteWave(const std::vector<Step> &wave, const QList<EntryProbe::Answer> &answers);
    /// Forgets what the probes have shown, so that the next wave asks again.
    void forgetProbes();
    /// "ok", "dead", "late", or "none" when no probe has told.
    QString probeVerdict(const Step &step) const;
    bool probeDead(const Step &step) const;
    /// Whether a probe of this walk's own waves was answered, which shows that the network works.
    bool hasNetworkAnswered() const { return hasNetworkAnswered_; }

    /// A step to be retried; else an untried one of the first tier: one that answered, was not probed, was late.
    /// Steps that have failed come after all tiers, and dead ones last; so do direct ones where only relays answer, but
    /// for every third try. With `beginsWithChoice` the first step is one of the chosen location even so, unless they
    /// all refused their probes on a network that answers.
    std::optional<Step> next(bool beginsWithChoice = false) const;
    void markTried(const Step &step);
    /// Offers the last step again, because it was ended before it could show anything.
    void repeatLast();
    /// Offers the last step again, unless it has had its second try.
    bool repeatLastOnce();
    /// Offers the last step once more when it was a plain direct one.
    bool retryStalled();

    /// The latest step.
    const std::optional<Step> &last() const { return last_; }
    qsizetype remaining() const;
    bool needsReserve() const { return !reserveAppended_ && remaining() == 0; }
    bool exhausted() const { return reserveAppended_ && remaining() == 0; }
    void appendReserve(const QList<VPNEntry> &entries, qint64 v, const QHash<qint64, double> &failedAt);

private:
    enum class Verdict { Ok, None, Late, Dead };
    Verdict verdict(const Step &step) const;
    bool isOfChoice(const Step &step) const;

    std::vector<Step> plan_;
    QHash<QString, Verdict> verdicts_;
    std::optional<Step> last_;
    bool retryLast_ = false;
    bool hasNetworkAnswered_ = false;
    bool reserveAppended_ = false;
};
