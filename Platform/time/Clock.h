#pragma once

/// Every period in the system is given in seconds: `300s`, `0.5s`, `Seconds(policy.delay)`.
using Seconds = std::chrono::duration<double>;
using namespace std::chrono_literals;

/// A timer that runs as long as it is kept: it ends with its owner, or when another takes its place.
/// Stopping one that has rung or was never set is harmless.
class [[nodiscard]] Timer {
public:
    Timer() = default;
    explicit Timer(std::shared_ptr<void> handle) : handle_(std::move(handle)) {}
    Timer(Timer &&) = default;
    Timer &operator=(Timer &&) = default;

    void stop() { handle_.reset(); }

private:
    std::shared_ptr<void> handle_;
};

/// The only source of time and timers, so that tests can turn it (see TestClock).
class Clock {
public:
    static Clock &shared();
    virtual ~Clock() = default;

    /// Wall time in seconds since 1970. May jump; for periods take uptime().
    virtual double now() const = 0;
    /// How long the machine has been awake since its start, the same in all its processes.
    virtual Seconds uptime() const = 0;
    /// How long ago the machine has started, its sleep included. For periods that pass elsewhere too, such as the life
    /// of what a service has given.
    virtual Seconds sinceBoot() const = 0;

    /// Wall time as a date, in UTC.
    QDateTime date() const { return QDateTime::fromMSecsSinceEpoch(qRound64(now() * 1000), Qt::UTC); }
    /// How long ago a moment of wall time was. Nothing for none, and for one from a clock that ran ahead.
    std::optional<Seconds> ageOf(std::optional<double> moment) const;

    Timer after(Seconds delay, std::function<void()> ring) { return set(delay, false, std::move(ring)); }
    Timer every(Seconds period, std::function<void()> ring) { return set(period, true, std::move(ring)); }

protected:
    /// The timer runs until the last copy of the handle goes, from inside `ring` too.
    virtual Timer set(Seconds period, bool repeats, std::function<void()> ring) = 0;
};
