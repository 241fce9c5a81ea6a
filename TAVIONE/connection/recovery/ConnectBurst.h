#pragma once

#include "Platform/time/Clock.h"

#include <source_location>

class EntryWalk;
struct ZuriruFailRecord;

/// One burst of attempts, as it is reported.
struct ConnectSeries {
    QString id;
    /// The uptime at which the series began.
    Seconds startedAt = 0s;
    /// The kind of network at the start.
    QString net;
    int steps = 0;
    /// The time spent waiting for a network.
    Seconds offline = 0s;
    /// The time in which a start has waited for the keychain.
    Seconds lockedOut = 0s;

    /// Whether the series has tried for a minute, not counting those waits.
    bool hasHitCeiling() const { return Clock::shared().uptime() - startedAt - offline - lockedOut >= 60s; }
};

/// The attempts that are made for one wish to be connected.
struct ConnectBurst {
    /// Who began an attempt.
    enum class Origin {
        /// The person, in the application.
        press,
        /// The application, as the next attempt of the same burst.
        followUp,
        /// The application, by itself.
        automatic,
        /// The widget or on-demand.
        outside,
        /// The engine, within a tunnel that was up.
        engine
    };

    /// Who ended an attempt before it came to its own end.
    struct Cut {
        enum By { user, app };

        By by;
        std::optional<QString> why;
        /// The file and line of the call that cut the attempt.
        std::optional<QString> at;
    };

    /// The number of the latest attempt; 0 before the first.
    int connectAttemptNumber = 0;
    /// When the latest attempt began, in seconds since 1970 like the times in the tunnel's records.
    std::optional<double> attemptStartedAt;
    std::optional<Cut> cut;
    std::optional<ConnectSeries> series;
    bool didFailoverThisBurst = false;
    /// Who began the latest attempt.
    Origin origin = Origin::press;
    /// The person asked for this burst in the application, and so sees its end there.
    bool isPressed = false;
    /// The service channel is raised for a caller that waits for it, and is no wish to be connected.
    bool isForChannel = false;
    /// The entries were fetched anew after a walk in which none worked.
    bool hasRefetchedEntries = false;
    /// Why the VPN service failed the latest attempt, or the service refused its configuration, for the person.
    std::optional<QString> serviceTrouble;
    /// Why the service refuses the account itself, which a tunnel's node does without a reason. Nothing while the
    /// tunnel is on an imported source, for which the account isn't needed.
    std::optional<QString> accountTrouble;

    void beginAttempt(Origin by);
    void noteCut(Cut::By by, const std::optional<QString> &why, const std::source_location &caller);
    bool isCutBy(Cut::By by) const { return cut && cut->by == by; }
    /// The tunnel's last failure, unless that is the refusal of an earlier start.
    std::optional<ZuriruFailRecord> failRecord() const;
    bool burstMayRetry(const std::optional<EntryWalk> &walk, int plannedAttempts) const;
    /// Forgets the burst, but keeps the last attempt's origin, start time and cut for its report.
    void reset();
};
