#pragma once

#include "TAVICore/catalogue/VPNEntriesBlock.h"

struct VPNEntriesUpdate {
    enum Kind { unchanged, changed, zuriruRequired };
    Kind kind;
    /// "now" or "next", when the service wants a reconnect.
    std::optional<QString> reconnect;
};

/// Posted when the service sees the device in another country than before.
struct RegionChanged {
    QString country;
    QString previous;
};

/// The stored block of entries, which the application and the tunnel share, and what they remember of each
/// entry: which failed lately, and which steps to one carried a tunnel. Networks are "mobile" or "wifi" here.
class VPNEntries {
public:
    static VPNEntries &shared();

    /// Off until the program switches it on at its start: no block is stored or used.
    bool enabled = false;

    /// The block as it was saved, without its credentials.
    std::optional<VPNEntriesBlock> storedBlock() const;
    /// The block with its credentials; nothing when either is missing.
    std::optional<VPNEntriesBlock> current() const;
    bool save(const VPNEntriesBlock &block);
    /// Forgets the block, its credentials and all memories.
    void clear();

    /// Takes in the service's reply to the question for news, and says what came of it.
    std::optional<VPNEntriesUpdate> apply(const QByteArray &reply, int status);
    std::optional<VPNEntriesUpdate> apply(const VPNEntriesUpdateResponse &update);
    bool apply(const VPNNetListsResponse &lists);
    /// Seconds since the lists for the network last came.
    std::optional<double> listsAge() const;

    using Times = QHash<qint64, double>;
    /// Entries to try, those of the group first. Entries for manual choice are among them only when the group
    /// was picked.
    static QList<VPNEntry> attemptOrder(const VPNEntriesBlock &block, const std::optional<QString> &group,
                                        const Times &failedAt, bool manualPick, bool pickAllowed);
    static QList<VPNEntry> h3AttemptOrder(const VPNEntriesBlock &block, const std::optional<QString> &group,
                                          const QSet<qint64> &failedH3);
    /// How many more entries there are for the group when it was picked.
    static int pickExtraCount(const VPNEntriesBlock &block, const std::optional<QString> &group, bool pickAllowed);

    /// Tells which way the next failure went.
    void noteAttempt(std::optional<qint64> id, bool h3, const std::optional<VPNRelay> &relay);
    /// Marks nothing while the device has no network.
    void markFailed(qint64 id, const std::optional<QString> &net);
    void clearFailed(qint64 id);
    /// Takes back every failure of the location's entries, on whatever way and network.
    void forgetFailures(const QString &group);
    Times recentlyFailedAt() const;
    Times recentlyFailedOverRelay() const;
    Times recentlyDirectFailed(const QString &net) const;
    QSet<qint64> recentlyFailedH3() const;
    QSet<QString> recentlyFailedRelay() const;

    static QString goodStepKey(qint64 id, const QString &address, bool h3);
    /// A step is a candidate while it is tried, and good once a tunnel over it has proved usable.
    void noteGoodCandidate(qint64 id, const QString &address, bool h3, const QString &net);
    void confirmGood(const std::optional<QString> &runningKey, const std::optional<QString> &net);
    QStringList goodKeys(const QString &net) const { return goodSavedAt(net).keys(); }
    QHash<QString, double> goodSavedAt(const QString &net) const;

    struct GoodLogItem {
        QString op;
        qint64 entryId = 0;
        bool h3 = false;
        QString net;
        double at = 0;
        void fields(JsonFields &json);
    };
    /// The steps confirmed since the last call.
    QList<GoodLogItem> drainGoodLog();

private:
    void noteCountry(const QString &country);

    mutable QByteArray known_;
    mutable std::optional<VPNEntriesBlock> block_;
};
