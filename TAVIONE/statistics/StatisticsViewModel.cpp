#include "TAVIONE/statistics/StatisticsViewModel.h"

#include "Platform/desktop/Desktop.h"
#include "Platform/texts/Texts.h"
#include "Platform/values/Messages.h"
#include "TAVICore/account/AccountEpoch.h"
#include "TAVICore/api/APIError.h"
#include "TAVICore/brand/BrandNames.h"
#include "TAVICore/configurations/SubscriptionStore.h"
#include "TAVICore/credentials/KeychainHelper.h"
#include "TAVICore/log/AppLogger.h"
#include "TAVICore/usage/UsageAPI.h"

namespace {

/// After this the page says that it has failed, while the request goes on.
constexpr auto patience = 15s;

ProfileStats rowOf(const QString &id, const QString &name, const auto &usage)
{
    return {.id = id,
            .name = name,
            .totalTimeSeconds = usage.totalTimeSeconds.value_or(0),
            .todayTimeSeconds = usage.todayTimeSeconds.value_or(0),
            .totalVolumeBytes = usage.totalVolumeBytes.value_or("0"),
            .todayVolumeBytes = usage.todayVolumeBytes.value_or("0")};
}

QDate today()
{
    return Clock::shared().date().toLocalTime().date();
}

} // namespace

StatisticsViewModel::StatisticsViewModel()
{
    show(StatisticsDiskCache::load());
    observations_.push_back(
        Texts::shared().language.observe([this](const QString &) { show(figures_); }, Published<QString>::SkipFirst));
    observations_.push_back(Desktop::shared().isActive.observe(
        [this](bool isActive) {
            if (isActive)
                loadIfShown();
        },
        Published<bool>::SkipFirst | Published<bool>::SkipRepeats));
    observations_.push_back(observe<StatisticsForgotten>([this] {
        stop();
        show({});
        if (KeychainHelper::shared().getToken())
            loadIfShown();
    }));
}

void StatisticsViewModel::setShown(bool isShown)
{
    if (std::exchange(isShown_, isShown) == isShown)
        return;
    isShown ? loadIfShown() : stop();
    Q_EMIT changed();
}

void StatisticsViewModel::loadIfShown()
{
    if (!isShown_)
        return;
    // A timer for midnight would come late by as long as the computer sleeps.
    newDay_ = Clock::shared().every(1min, [this, day = today()] {
        if (today() != day)
            loadIfShown();
    });
    load();
}

QString StatisticsViewModel::errorMessage() const
{
    return hasFailed_ && figures_.profiles.isEmpty() ? localized("failed_to_load") : QString();
}

QList<ProfileStats> StatisticsViewModel::cards() const
{
    const auto &rows = figures_.profiles;
    return rows.size() > 1 ? rows + QList{ProfileStats::totalOf(rows)} : rows;
}

void StatisticsViewModel::load()
{
    hasFailed_ = false;
    if (!std::exchange(isRefreshing_, true))
        tasks_.start(run());
    watchdog_ = Clock::shared().after(patience, [this] {
        if (!isLoading())
            return;
        AppLogger::app.info("Statistics: no answer in 15 s — showing failed_to_load, request continues");
        hasFailed_ = true;
        Q_EMIT changed();
    });
    Q_EMIT changed();
}

Task<> StatisticsViewModel::run()
{
    const AccountEpoch asked;
    try {
        co_await fetch();
    } catch (const APIError &) {
        hasFailed_ = asked.isCurrent();
        if (errorMessage().isEmpty()) {
            AppLogger::app.info("Statistics refresh not applied (%s) — keeping the data on screen",
                                hasFailed_ ? "failed" : "cancelled");
        }
    }
    isRefreshing_ = false;
    Q_EMIT changed();
}

/// Throws when the account's own figures don't come.
Task<> StatisticsViewModel::fetch()
{
    const AccountEpoch asked;
    auto &store = SubscriptionStore::shared();
    QList rows{rowOf("protected", brandTitle(), co_await api::fetchVPNUsageStats())};

    QMap<QString, ConfigOwnerSubscriptionResponse> owners;
    for (const auto &source : store.getImportedSubscriptions()) {
        const auto token = SubscriptionStore::extractConfigToken(source.url);
        if (!token)
            continue;
        try {
            const auto owner = co_await api::fetchSubscriptionByConfigToken(*token);
            owners[source.id] = owner;
            rows << rowOf(source.id, source.name, owner);
            rows.last().ownerEmail = owner.ownerEmail;
        } catch (const APIError &error) {
            AppLogger::app.error("Failed to load stats for %s: %s", source.name, error.what());
            const auto &former = std::as_const(figures_.profiles);
            if (const auto row = std::ranges::find(former, source.id, &ProfileStats::id); row != former.end())
                rows << *row;
        }
    }

    QList<VPNDailyUsage> daily;
    try {
        daily = co_await api::fetchVPNDailyUsage(TrafficChart::length);
    } catch (const APIError &) {
        // The former days stay.
    }
    if (!asked.isCurrent())
        co_return;
    store.configOwnerCache.insert(owners);
    store.saveConfigOwnerCache();
    show({rows, daily.isEmpty() ? figures_.daily : daily});
    StatisticsDiskCache::save(figures_);
}

void StatisticsViewModel::stop()
{
    tasks_.endAll();
    isRefreshing_ = hasFailed_ = false;
}

void StatisticsViewModel::show(const StatisticsDiskCache::Snapshot &figures)
{
    figures_ = figures;
    chart_ = TrafficChart::of(figures_.daily);
    Q_EMIT figuresChanged();
    Q_EMIT changed();
}
