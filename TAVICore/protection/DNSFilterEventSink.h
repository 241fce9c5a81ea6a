#pragma once

#include "Platform/time/Clock.h"
#include "TAVICore/protection/DNSBlockedSitesStore.h"
#include "TAVICore/protection/DNSProtectionState.h"

class QJsonArray;
class QJsonObject;

/// Adds up what the engine's DNS filter reports, and writes it now and then to the stores that the application reads.
/// The tunnel has one.
class DNSFilterEventSink {
public:
    /// How long the first event of a batch waits.
    static constexpr auto flushDelay = 10s;

    DNSFilterEventSink() = default;
    DNSFilterEventSink(const DNSFilterEventSink &) = delete;

    /// Takes one event, a JSON object; what isn't understood is dropped.
    void handle(const QString &event);
    void flushNow();

    /// A filter counts as active from the tunnel's start until the engine says otherwise.
    static void resetFilterState();
    /// Unknown before the first tunnel.
    static std::optional<bool> isFilterActive();

private:
    void takeCounts(const QJsonObject &event);
    void takeSites(const QJsonArray &items);
    void dropClearedCounts();
    void dropClearedSites();
    void writeSites();
    void scheduleFlush();

    DNSProtectionCounts counts_;
    QMap<QString, qint64> codes_;
    QHash<QString, DNSBlockedSitesStore::Hit> sites_;
    qint64 clearings_ = 0;
    double lastSiteAt_ = 0;
    std::optional<Timer> flush_;
};
