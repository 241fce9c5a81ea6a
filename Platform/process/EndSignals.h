#pragma once

/// Hears SIGTERM, SIGINT and SIGHUP on the loop, as long as it is kept. A process has one at most.
class EndSignals {
public:
    explicit EndSignals(std::function<void()> heard);
    ~EndSignals();

private:
    QSocketNotifier notifier_;
};
