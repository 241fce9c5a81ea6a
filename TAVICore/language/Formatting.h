#pragma once

/// Small texts for times and sizes, and the test of an address.

/// "05:09", and from an hour on "01:05:09".
QString formatDuration(double seconds);
/// "45s", "12m", "3h 5m"
QString formatShortDuration(double seconds);
/// "1.50 MB", in KB at the least. The number has a point in every language.
QString sizeText(qint64 bytes);
bool isValidEmail(const QString &text);
