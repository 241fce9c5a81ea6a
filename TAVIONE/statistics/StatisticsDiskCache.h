#pragma once

#include "TAVICore/usage/Usage.h"
#include "TAVIONE/statistics/ProfileStats.h"

/// Tells a page to drop the figures that it shows. StatisticsDiskCache::forget() posts it.
struct StatisticsForgotten {};

/// The figures of the last load, so that the page has something to show at once. They belong to one token.
struct StatisticsDiskCache {
    struct Snapshot {
        QList<ProfileStats> profiles;
        QList<VPNDailyUsage> daily;
    };

    /// Reads the stored figures; the snapshot is empty when there are none for the present token.
    static Snapshot load();
    static void save(const Snapshot &snapshot);
    static void forget();
};
