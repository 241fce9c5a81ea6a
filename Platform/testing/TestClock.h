#pragma once

#include "Platform/time/Clock.h"

/// A clock that stands still until a test turns it.
class TestClock : public Clock {
public:
    static constexpr double start = 1'700'000'000;

    double now() const override { return wall_; }
    Seconds uptime() const override { return Seconds(uptime_); }
    Seconds sinceBoot() const override { return Seconds(uptime_) + slept_; }

    /// Lets time pass: everything that falls due runs at its own moment, in order, along with all that
    /// it sets off.
    void advance(Seconds duration);
    /// Lets the computer sleep: no timer rings.
    void sleep(Seconds duration)
    {
        jump(duration);
        slept_ += duration;
    }
    /// Lets somebody set the clock.
    void jump(Seconds duration) { wall_ += duration.count(); }
    void setNow(double now) { wall_ = now; }

protected:
    Timer set(Seconds period, bool repeats, std::function<void()> ring) override;

private:
    struct Entry {
        double due;
        double period;
        bool repeats;
        std::function<void()> ring;
    };

    double wall_ = start;
    double uptime_ = 1000;
    Seconds slept_{};
    std::vector<std::weak_ptr<Entry>> entries_;
};
