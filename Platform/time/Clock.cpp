#include "Platform/time/Clock.h"

#include "Platform/world/World.h"

#include <ctime>

namespace {

double read(clockid_t id)
{
    timespec time{};
    clock_gettime(id, &time);
    return double(time.tv_sec) + double(time.tv_nsec) / 1e9;
}

class SystemClock : public Clock {
public:
    double now() const override { return read(CLOCK_REALTIME); }
    Seconds uptime() const override { return Seconds(read(CLOCK_MONOTONIC)); }
    Seconds sinceBoot() const override { return Seconds(read(CLOCK_BOOTTIME)); }

protected:
    Timer set(Seconds period, bool repeats, std::function<void()> ring) override
    {
        // A timer may be stopped from inside its own call, hence the late deletion.
        const std::shared_ptr<QTimer> timer(new QTimer, [](QTimer *timer) {
            timer->stop();
            timer->disconnect();
            timer->deleteLater();
        });
        timer->setTimerType(Qt::PreciseTimer);
        timer->setSingleShot(!repeats);
        QObject::connect(timer.get(), &QTimer::timeout, timer.get(), std::move(ring));
        const double longest = std::numeric_limits<int>::max();
        timer->start(int(std::clamp(std::ceil(period.count() * 1000), 0.0, longest)));
        return Timer(timer);
    }
};

} // namespace

Clock &Clock::shared()
{
    return World::shared<Clock, SystemClock>();
}

std::optional<Seconds> Clock::ageOf(std::optional<double> moment) const
{
    // Stored moments are rounded, and a clock is corrected by a little all the time.
    constexpr double slack = 1;
    if (!moment || !(*moment <= now() + slack))
        return std::nullopt;
    return Seconds(std::max(now() - *moment, 0.0));
}
