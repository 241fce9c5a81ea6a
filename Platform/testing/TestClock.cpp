/*
 * Turns time by hand. set() files each timer under the uptime at which it falls due, and advance()
 * steps from one due moment to the next, letting tasks settle after each ring so that timers they
 * set can still ring in the same call.
 */
#include "Platform/testing/TestClock.h"

#include "Platform/testing/TestWorld.h"

Timer TestClock::set(Seconds period, bool repeats, std::function<void()> ring)
{
    const double length = std::max(period.count(), 0.0);
    auto entry = std::make_shared<Entry>(uptime_ + length, length, repeats, std::move(ring));
    entries_.push_back(entry);
    return Timer(std::move(entry));
}

void TestClock::advance(Seconds duration)
{
    settle();
    const double end = uptime_ + duration.count();
    for (;;) {
        std::erase_if(entries_, [](const auto &entry) { return entry.expired(); });
        std::shared_ptr<Entry> first;
        for (const auto &weak : entries_) {
            const auto entry = weak.lock();
            // The tolerance lets a timer ring whose due time was rounded to just past the end.
            if (entry && entry->due <= end + 1e-9 && (!first || entry->due < first->due))
                first = entry;
        }
        if (!first)
            break;
        wall_ += std::max(first->due - uptime_, 0.0);
        uptime_ = std::max(uptime_, first->due);
        auto ring = first->ring;
        // A repeating timer with period 0 moves on by a millisecond, so the loop still reaches its
        // end.
        if (first->repeats)
            first->due += std::max(first->period, 1e-3);
        else
            std::erase_if(entries_, [&](const auto &entry) { return entry.lock() == first; });
        first.reset();
        // What it holds must not outlive a timer that is stopped while the loop settles.
        std::exchange(ring, nullptr)();
        settle();
    }
    wall_ += std::max(end - uptime_, 0.0);
    uptime_ = std::max(uptime_, end);
}
