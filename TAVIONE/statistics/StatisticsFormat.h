#pragma once

// The figures of the statistics, which read the same in every language.

/// "3h 5m", and from a day on "1d 3h 5m".
QString statisticsTimeText(qint64 seconds);

/// A volume as the service sends it; nothing unless it is a decimal number.
std::optional<qint64> volumeIn(const QString &text);
/// In a card: "0.00 KB" for zero, and "0 B" for what is no number.
QString statisticsVolumeText(const QString &bytes);
/// In the chart: "0 B" for zero.
QString trafficByteText(qint64 bytes);

/// "Mar 5" for "2026-03-05", in the language in use; any other text stays as it is.
QString trafficDayLabel(const QString &day);

/// Stops at the largest and the smallest number that there is.
qint64 boundedSum(qint64 one, qint64 other);
