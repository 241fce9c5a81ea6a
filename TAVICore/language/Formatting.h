#pragma once

/// Small texts that read the same in every language, and the test of an address.

/// "05:09", and from an hour on "01:05:09".
QString formatDuration(double seconds);
/// "45s", "12m", "3h 5m"
QString formatShortDuration(double seconds);
bool isValidEmail(const QString &text);
