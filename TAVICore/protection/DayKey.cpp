/*
 * Formats the local calendar date, stepping back by days, not seconds.
 */
#include "TAVICore/protection/DayKey.h"

QString dayKey(double moment, int daysBack)
{
    return QDateTime::fromSecsSinceEpoch(qint64(moment)).date().addDays(-daysBack).toString(Qt::ISODate);
}
