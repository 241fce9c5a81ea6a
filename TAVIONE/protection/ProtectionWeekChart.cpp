/*
 * Makes the day names for a week chart, oldest first, by stepping back from the clock's present
 * day.
 */
#include "TAVIONE/protection/ProtectionWeekChart.h"

#include "Platform/texts/Texts.h"
#include "Platform/texts/Wording.h"
#include "Platform/time/Clock.h"

QStringList ProtectionWeekChart::dayLabels(int count)
{
    const auto today = QDateTime::fromSecsSinceEpoch(qint64(Clock::shared().now()));
    QStringList labels;
    // A count of 3 gives the days 2 and 1 before today, then the word for today; 0 gives an empty
    // list.
    for (int before = count - 1; before > 0; --before) {
        QString day = dateText(double(today.addDays(-before).toSecsSinceEpoch()), "EEEEEE");
        // Some languages write weekdays in lower case, so the first letter is raised here.
        labels << day.replace(0, 1, day.left(1).toUpper());
    }
    if (count > 0)
        labels << localized("protection_day_today");
    return labels;
}
