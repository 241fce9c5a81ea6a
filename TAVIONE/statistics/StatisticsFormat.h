#pragma once

// How the statistics write their figures.

/// Writes a duration as "3h 5m", and from a day on as "1d 3h 5m".
QString statisticsTimeText(qint64 seconds);

/// Reads a volume as the service sends it; gives nothing unless the text is a decimal number.
std::optional<qint64> volumeIn(const QString &text);
/// Writes a volume for a card: zero is "0.00 KB", and what is no number is "0 B".
QString statisticsVolumeText(const QString &bytes);
/// Writes a volume for the chart: zero is "0 B".
QString trafficByteText(qint64 bytes);

/// Writes "2026-03-05" as "Mar 5", in the language in use; a text that is no date stays as it is.
QString trafficDayLabel(const QString &day);

/// Adds two numbers, and stops at the limits of qint64 rather than overflow.
qint64 boundedSum(qint64 one, qint64 other);
