#pragma once

#include "TAVICore/protection/DNSProtectionState.h"

/// What DNS protection blocked on this device in the last days. The tunnel adds to today's counts; the application
/// shows them and brings them to the service.
struct DNSProtectionDayStore {
    static constexpr int keepDays = 8;

    static void add(const DNSProtectionCounts &counts);
    /// By filter code; only those of ads and trackers are kept.
    static void addCodes(const QMap<QString, qint64> &codes);

    /// The oldest first, today last; without countries.
    static QList<DNSProtectionDay> lastDays(int count);

    /// The last seven days, with the countries of the ads and trackers that were blocked.
    static QList<DNSProtectionCountryDay> lastDaysByCountry(const QMap<QString, QString> &countryByNumber);

    /// The days whose counts the service doesn't have, with their countries.
    static QList<DNSProtectionDay> pendingUpload(const QMap<QString, QString> &countryByNumber);
    static void markUploaded(const QList<DNSProtectionDay> &days);
    /// In seconds since 1970.
    static std::optional<double> lastUploadAt();

    /// Forgets the counts, and what was uploaded of them.
    static void clear();
    /// How often that was done: what the tunnel has counted before must not be added afterwards.
    static qint64 clearings();
};
