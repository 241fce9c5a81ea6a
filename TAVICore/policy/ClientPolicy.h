#pragma once

class QJsonObject;

/// Numbers that the service may tune while we run, and two budgets that they set. Application and tunnel
/// store and read them in the shared defaults, so that a value taken in by one counts for both.
///
///     const Seconds period(ClientPolicy::value("assignmentPollSec"));
class ClientPolicy {
public:
    /// Some numbers the service can only lower, or only raise.
    enum class Guard { none, noHigherThanDefault, noLowerThanDefault };
    struct Spec {
        std::string_view key;
        double def;
        double lo;
        double hi;
        Guard guard;
    };
    static constexpr Spec knobTable[] = {
        {"assignmentPollSec", 600, 60, 86400},
        {"configRefetchSec", 1800, 300, 86400},
        {"locationsStaleSec", 600, 60, 86400},
        {"locationsScreenPollSec", 60, 30, 3600},
        {"pendingAssignmentMaxAgeSec", 21600, 600, 86400, Guard::noHigherThanDefault},
        {"assignmentFirstPollDelaySec", 8, 3, 120},
        {"cheapEndpointMissingLatchSec", 21600, 300, 86400, Guard::noHigherThanDefault},
        {"reconnectMaxAttempts", 5, 1, 10, Guard::noHigherThanDefault},
        {"healthMovesPerSession", 3, 0, 10, Guard::noHigherThanDefault},
        {"personalConfigHopAttempts", 3, 1, 5},
        {"pendingAssignmentMaxFailures", 2, 1, 5, Guard::noHigherThanDefault},
        {"replacementAsksPerChain", 2, 1, 5, Guard::noHigherThanDefault},
        {"livenessRebuildsMax", 3, 1, 10, Guard::noHigherThanDefault},
        {"replacementWaitSec", 8, 3, 30},
        {"cheapEndpointMissingStreak", 2, 1, 5, Guard::noLowerThanDefault},
        {"healthMoveForgetSec", 1800, 300, 86400},
        {"reconnectsPerHourMax", 6, 1, 60, Guard::noHigherThanDefault},
        {"replacementChainForgetSec", 1800, 300, 86400},
        {"zuriruLogLevel", 2, 0, 4},
        {"zuriruHealthCheckTimeoutMs", 7000, 7000, 60000},
        {"zuriruUpstreamTimeoutMs", 30000, 30000, 300000},
        {"firstByteTimeoutSec", 12, 3, 120},
        {"firstByteMinBytes", 8192, 512, 1048576},
        {"deadLocationAfterSec", 20, 5, 180},
        {"trafficCheckSec", 3, 2, 10},
        {"relaySuccessTtlH", 24, 1, 168},
        {"showBackgroundReconnectFailed", 1, 0, 1},
        {"guestLinkPromptIntervalSec", 604800, 3600, 2592000},
        {"showVpnNotices", 1, 0, 1},
        {"showAccountNotices", 1, 0, 1},
        {"showNetworkNotices", 1, 0, 1},
        {"showLifecycleScreens", 1, 0, 1},
        {"showUpdateNotices", 1, 0, 1},
    };

    /// A number's name, looked up by the compiler: an unknown one doesn't build.
    struct Knob {
        consteval Knob(const char *key) : spec(*std::ranges::find(knobTable, std::string_view(key), &Spec::key)) {}
        const Spec &spec;
    };
    static double value(Knob knob);
    /// The nearest whole number.
    static int count(Knob knob) { return int(std::round(value(knob))); }

    /// Stores what the "policy" of a reply holds for us, and says how many numbers that were.
    static int absorb(const QJsonObject &policy);
    /// When that last stored something, in seconds since 1970.
    static std::optional<double> absorbedAt();

    /// Where the budgets tell what they decide: the application's log, or the tunnel's own.
    using Log = std::function<void(const QString &)>;

    /// The hourly budget of moves that the service makes off a working node. False when it is used up.
    static bool takeServerReconnect(const Log &log);
    /// Gives the latest move back, if it is younger than two minutes.
    static void refundServerReconnect();

    /// The budget of replacement nodes asked for in a row. False when it is used up.
    static bool takeReplacementAsk(const Log &log);
    /// Gives one ask back, when it ended without the service's verdict.
    static void refundReplacementAsk();
    /// Gives that budget back whole, when a tunnel has proved usable.
    static void resetReplacementChain();
    /// Gives both budgets back whole, so that the next account starts afresh.
    static void forgetBudgets();

    /// "app" or "extension", for the header "X-TAVI-Source".
    static QString sourceTag();
};
