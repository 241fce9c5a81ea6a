#pragma once

#include "TAVICore/usage/Usage.h"
#include "TAVIUIKit/display/ChartBar.h"

/// All that the card of the last thirty days says.
struct TrafficChart {
    Q_GADGET
    QML_VALUE_TYPE(trafficChart)
    Q_PROPERTY(QString sum MEMBER sum CONSTANT)
    Q_PROPERTY(QString average MEMBER average CONSTANT)
    Q_PROPERTY(QVariantList bars MEMBER bars CONSTANT)
    Q_PROPERTY(QStringList marks MEMBER marks CONSTANT)
    Q_PROPERTY(QString lastFigure MEMBER lastFigure CONSTANT)
    Q_PROPERTY(QString summary MEMBER summary CONSTANT)

public:
    static constexpr int length = 30;

    /// Builds the chart from days that run from the oldest to today.
    static TrafficChart of(QList<VPNDailyUsage> days);

    QString sum;
    QString average;
    /// One ChartBar for each day.
    QVariantList bars;
    QStringList marks;
    /// Today's gigabytes; empty for none.
    QString lastFigure;
    /// Describes the chart in words, for those who don't see it.
    QString summary;
};
