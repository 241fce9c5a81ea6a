#include "TAVIONE/statistics/TrafficChart.h"

#include "Platform/texts/Texts.h"
#include "TAVIONE/statistics/StatisticsFormat.h"

static constexpr double gigabyte = 1 << 30;

/// Between the two lines of the scale, in gigabytes, with a tenth to spare above the highest bar.
static int stepFor(qint64 peak)
{
    for (const int step : {1, 2, 5, 10, 20, 50, 100, 200}) {
        if (2 * step >= peak / gigabyte * 1.1)
            return step;
    }
    return 500;
}

TrafficChart TrafficChart::of(QList<VPNDailyUsage> days)
{
    days = days.last(std::min<qsizetype>(days.size(), length));
    const auto today = days.isEmpty() ? VPNDailyUsage() : days.last();
    const auto peak = days.isEmpty() ? today : *std::ranges::max_element(days, {}, &VPNDailyUsage::totalBytes);
    const int step = stepFor(peak.totalBytes);

    TrafficChart chart;
    qint64 sum = 0;
    for (const auto &day : days) {
        sum = boundedSum(sum, day.totalBytes);
        const auto daysAgo = days.size() - 1 - chart.bars.size();
        const auto label = trafficDayLabel(day.date);
        // Any traffic at all is a bar.
        const double part = day.totalBytes == 0 ? 0 : std::max(day.totalBytes / (2 * step * gigabyte), 1e-9);
        chart.bars << QVariant::fromValue(ChartBar{part, trafficByteText(day.totalBytes), label,
                                                   daysAgo > 0 && daysAgo % 7 == 0 ? label : QString()});
    }
    chart.sum = trafficByteText(sum);
    chart.average = trafficByteText(sum / length);
    chart.marks = {localized("unit_gigabytes", QString::number(step)),
                   localized("unit_gigabytes", QString::number(2 * step))};
    if (today.totalBytes > 0)
        chart.lastFigure = formatted(u"%.1f", today.totalBytes / gigabyte);

    chart.summary = std::ranges::none_of(days, &VPNDailyUsage::totalBytes)
        ? localized("statistics_30d_summary_empty")
        : localized("statistics_30d_summary", chart.sum, trafficByteText(today.totalBytes), trafficDayLabel(peak.date),
                    trafficByteText(peak.totalBytes));
    return chart;
}
