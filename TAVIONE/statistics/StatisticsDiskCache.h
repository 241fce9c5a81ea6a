#pragma once

#include "TAVICore/usage/Usage.h"
#include "TAVIONE/statistics/ProfileStats.h"

/// Posted by StatisticsDiskCache::forget(), for a page that still shows the figures.
struct StatisticsForgotten {};

/// The figures of the last load, so that the page has something to show at once. They belong to one token.
struct StatisticsDiskCache {
    struct Snapshot {
        QList<ProfileStats> profiles;
        QList<VPNDailyUsage> daily;
    };

    /// Empty when there is none for the present token.
    static Snapshot load();
    static void save(const Snapshot &snapshot);
    static void forget();
};
