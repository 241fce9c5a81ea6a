#pragma once

struct EntryRotation {
    QString config;
    qint64 failedEntry = 0;
    qint64 newEntry = 0;
};

/// For a link whose entry has failed lately, a link to the next entry of the same location that has not.
std::optional<EntryRotation> rotateRecentlyFailedEntry(const QString &uri);
