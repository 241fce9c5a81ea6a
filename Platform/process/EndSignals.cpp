#include "Platform/process/EndSignals.h"

#include <csignal>
#include <sys/eventfd.h>
#include <unistd.h>

namespace {

constexpr std::array signals{SIGTERM, SIGINT, SIGHUP};

/// Signals arrive between any two instructions: the handler only wakes the loop.
int signalled = -1;

void onSignal(int)
{
    const quint64 one = 1;
    [[maybe_unused]] const auto written = write(signalled, &one, sizeof one);
}

} // namespace

EndSignals::EndSignals(std::function<void()> heard)
    : notifier_(signalled = eventfd(0, EFD_CLOEXEC | EFD_NONBLOCK), QSocketNotifier::Read)
{
    QObject::connect(&notifier_, &QSocketNotifier::activated, [heard = std::move(heard)] {
        quint64 count;
        [[maybe_unused]] const auto got = read(signalled, &count, sizeof count);
        heard();
    });
    // One that was ignored from the start stays so: `nohup` means it.
    for (const int signal : signals)
        if (std::signal(signal, onSignal) == SIG_IGN)
            std::signal(signal, SIG_IGN);
}

EndSignals::~EndSignals()
{
    for (const int signal : signals)
        std::signal(signal, SIG_DFL);
    notifier_.setEnabled(false);
    close(std::exchange(signalled, -1));
}
