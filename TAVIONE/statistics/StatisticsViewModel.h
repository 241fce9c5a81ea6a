#pragma once

#include "Platform/tasks/TaskOwner.h"
#include "Platform/time/Clock.h"
#include "Platform/values/Observation.h"
#include "TAVIONE/statistics/StatisticsDiskCache.h"
#include "TAVIONE/statistics/TrafficChart.h"

/// Time and traffic of the account and of each imported configuration, and the last thirty days. It begins with the
/// figures of the last load, and loads while its page can be seen; a load that fails leaves them.
class StatisticsViewModel : public QObject {
    Q_OBJECT
    QML_ELEMENT
    /// Whether the page can be seen; bind it to `Motion.onScreen`.
    Q_PROPERTY(bool shown READ isShown WRITE setShown NOTIFY changed)
    /// Whether figures are awaited while there are none to show.
    Q_PROPERTY(bool isLoading READ isLoading NOTIFY changed)
    Q_PROPERTY(bool isRefreshing READ isRefreshing NOTIFY changed)
    /// The text that the page shows when a load has failed and there are no figures; otherwise empty.
    Q_PROPERTY(QString errorMessage READ errorMessage NOTIFY changed)
    /// One card for each profile, and one for their total when there are several.
    Q_PROPERTY(QList<ProfileStats> cards READ cards NOTIFY figuresChanged)
    Q_PROPERTY(bool hasChart READ hasChart NOTIFY figuresChanged)
    Q_PROPERTY(TrafficChart chart READ chart NOTIFY figuresChanged)

public:
    StatisticsViewModel();

    bool isShown() const { return isShown_; }
    void setShown(bool isShown);
    bool isLoading() const { return isRefreshing_ && figures_.profiles.isEmpty() && !hasFailed_; }
    bool isRefreshing() const { return isRefreshing_; }
    QString errorMessage() const;
    QList<ProfileStats> cards() const;
    bool hasChart() const { return !figures_.daily.isEmpty(); }
    const TrafficChart &chart() const { return chart_; }

    /// Starts a load, unless one is running.
    Q_INVOKABLE void load();

Q_SIGNALS:
    void changed();
    /// Tells of new figures. It is separate from changed(), so that the start of a load doesn't rebuild the cards.
    void figuresChanged();

private:
    Task<> run();
    Task<> fetch();
    void stop();
    void show(const StatisticsDiskCache::Snapshot &figures);
    void loadIfShown();

    StatisticsDiskCache::Snapshot figures_;
    TrafficChart chart_;
    bool isShown_ = false;
    bool isRefreshing_ = false;
    bool hasFailed_ = false;
    Timer watchdog_;
    Timer newDay_;
    std::vector<Observation> observations_;
    TaskOwner tasks_;
};
