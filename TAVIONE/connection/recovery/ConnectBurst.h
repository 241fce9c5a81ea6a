#pragma once

#include "Platform/time/Clock.h"

#include <source_location>

class EntryWalk;
struct ZuriruFailRecord;

/// One burst of attempts, as it is reported.
struct ConnectSeries {
    QString id;
    /// In uptime.
    Seconds startedAt = 0s;
    /// The kind of network at the start.
    QString net;
    int steps = 0;
    /// Spent waiting for a network.
    Seconds offline = 0s;

    /// A minute of trying with a network is enough.
    bool hasHitCeiling() const { return Clock::shared().uptime() - startedAt - offline >= 60s; }
};

/// The attempts that are made for one wish to be connected.
struct ConnectBurst {
    /// Who ended an attempt before it came to its own end.
    struct Cut {
        enum By { user, app };

        By by;
        std::optional<QString> why;
        /// File and line.
        std::optional<QString> at;
    };

    /// 0 before the first attempt.
    int connectAttemptNumber = 0;
    /// In seconds since 1970, as the tunnel's records have their times.
    std::optional<double> attemptStartedAt;
    std::optional<Cut> cut;
    std::optional<ConnectSeries> series;
    bool didFailoverThisBurst = false;

    void beginAttempt();
    void noteCut(Cut::By by, const std::optional<QString> &why, const std::source_location &caller);
    bool isCutBy(Cut::By by) const { return cut && cut->by == by; }
    /// The tunnel's last failure, unless that is the refusal of an earlier start.
    std::optional<ZuriruFailRecord> failRecord() const;
    bool burstMayRetry(const std::optional<EntryWalk> &walk, int plannedAttempts) const;
    /// Start and cut of the last attempt stay for its report.
    void reset();
};
