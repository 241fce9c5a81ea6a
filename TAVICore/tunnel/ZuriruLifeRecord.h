#pragma once

// How the extension's runs ended. Every start opens the record and every orderly end closes it, so a start that
// finds it open knows that the run before was killed or crashed; the application reports these deaths.

void markZuriruStarted();
/// Takes the number of the stop's reason; a start that failed has none.
void markZuriruStopped(std::optional<int> reason);

/// The number of the last stop's reason, as text; nothing unless the last run ended with a stop.
std::optional<QString> lastCleanStopReason();
/// "userInitiated" for "1"; a number without a name stays as it is.
QString stopReasonName(const QString &number);

struct UnreportedDeaths {
    qint64 count = 0;
    std::optional<QString> lastStopReason;
};
/// Each death is given once.
UnreportedDeaths takeUnreportedZuriruDeaths();
