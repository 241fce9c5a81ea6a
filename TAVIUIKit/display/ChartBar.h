#pragma once

#include <QtQml/qqmlregistration.h>

/// One bar of a BarChart.
struct ChartBar {
    Q_GADGET
    QML_VALUE_TYPE(chartBar)
    Q_PROPERTY(double part MEMBER part CONSTANT)
    Q_PROPERTY(QString text MEMBER text CONSTANT)
    Q_PROPERTY(QString detail MEMBER detail CONSTANT)
    Q_PROPERTY(QString label MEMBER label CONSTANT)

public:
    /// The bar's height: 1 reaches the top line of the scale.
    double part = 0;
    /// The two lines of the bar's callout.
    QString text;
    QString detail;
    /// The caption below the bar; it may be empty.
    QString label;
};
