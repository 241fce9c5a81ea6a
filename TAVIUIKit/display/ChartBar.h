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
    /// Its height: 1 reaches the top line of the scale.
    double part = 0;
    /// The two lines of its callout.
    QString text;
    QString detail;
    /// Below it, if anything.
    QString label;
};
