#pragma once

#include "Platform/tasks/Task.h"
#include "TAVICore/tunnel/SelectedEntry.h"

#include <QJsonObject>

/// What the extension notes of a start's entry: which one it was, how each of its addresses answered a probe, and
/// which of them the engine chose. The application reads it for its reports.
struct ZuriruEntryRecord {
    /// What a link made from the stored entries says of its entry.
    struct EntryHints {
        qint64 entry = 0;
        QString sni;
        /// Literal ones, and at least one.
        QStringList addresses;
    };
    static std::optional<EntryHints> entryHints(const QString &uri);

    static void recordStartedEntry(const QString &uri);
    static std::optional<qint64> startedEntryId();
    /// A key of VPNEntries::goodStepKey(); nothing when the engine had several addresses to choose from.
    static std::optional<QString> startedStep();

    /// Probes all addresses of the link at once, past the tunnel, and notes each outcome as it comes, until the
    /// record is cleared or another run begins.
    static Task<> probeEntries(QString uri);
    /// Waits until the probes of the last start have ended, 6.5 s at most.
    static Task<> waitForEntryProbe();

    static void writeLastEntry(const SelectedEntry &entry);
    static std::optional<SelectedEntry> lastEntry();
    static void clearLastEntry();
    /// The last entry and the probes.
    static void clearAll();

    /// For reports: the way that the tunnel took, directly or over a relay.
    static QJsonObject entryFacts(const std::optional<SelectedEntry> &entry);
    /// The same of the last start, with its probes.
    static QJsonObject lastEntryFacts();
};
