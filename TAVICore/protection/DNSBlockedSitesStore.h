#pragma once

#include "Platform/tasks/Task.h"

class JsonFields;

/// A domain that was blocked under one filter code.
struct DNSBlockedSite {
    QString domain;
    QString code;
    /// How often, by day; see dayKey().
    QMap<QString, qint64> days;
    /// In seconds since 1970.
    double lastAt = 0;

    QString id() const { return domain + "|" + code; }
    std::optional<qint64> count(const QString &day) const;
    qint64 total() const;

    bool operator==(const DNSBlockedSite &) const = default;
    void fields(JsonFields &json);
};

/// The sites that DNS protection blocked in the last week, in a file that the tunnel writes and the application reads.
struct DNSBlockedSitesStore {
    static constexpr int keepDays = 7;
    static constexpr int maxEntries = 2000;

    struct Hit {
        QString domain;
        QString code;
        qint64 count = 1;
    };
    static void record(const QList<Hit> &hits);
    /// The one that was blocked last comes first.
    static QList<DNSBlockedSite> entries();
    static Task<QList<DNSBlockedSite>> entriesInBackground();

    /// Hides all that was blocked until now; the file stays the tunnel's.
    static void clear();
    /// When that was last done, in seconds since 1970, or 0.
    static double clearedAt();
    /// Clears, and removes the file too.
    static void wipe();
};
