#pragma once

#include "Platform/time/Clock.h"

#include <QJsonObject>

// The context of an event is put together from several sources; these say which of two wins.

/// Adds the facts that `facts` doesn't have yet.
void fillGaps(QJsonObject &facts, const QJsonObject &more);
/// Adds the facts of `more`, replacing those of the same names.
void overlay(QJsonObject &facts, const QJsonObject &more);

/// Rounds to one decimal.
inline double toTenths(double value)
{
    return std::round(value * 10) / 10;
}

inline qint64 wholeMs(Seconds duration)
{
    return qint64(duration.count() * 1000);
}
