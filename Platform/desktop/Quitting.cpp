#include "Platform/desktop/Quitting.h"

#include "Platform/world/World.h"

#include <QGuiApplication>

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

Quitting &Quitting::shared()
{
    return World::shared<Quitting>();
}

Quitting::Quitting() : signals_(signalled = eventfd(0, EFD_CLOEXEC | EFD_NONBLOCK), QSocketNotifier::Read)
{
    qApp->installEventFilter(this);
    connect(qApp, &QGuiApplication::commitDataRequest, this, &Quitting::noteSessionEnd);
    connect(&signals_, &QSocketNotifier::activated, this, [this] {
        quint64 count;
        [[maybe_unused]] const auto got = read(signalled, &count, sizeof count);
        noteSessionEnd();
        request();
    });
    // One that was ignored from the start stays so: `nohup` means it.
    for (const int signal : signals)
        if (std::signal(signal, onSignal) == SIG_IGN)
            std::signal(signal, SIG_IGN);
}

Quitting::~Quitting()
{
    for (const int signal : signals)
        std::signal(signal, SIG_DFL);
    signals_.setEnabled(false);
    close(std::exchange(signalled, -1));
}

bool Quitting::eventFilter(QObject *object, QEvent *event)
{
    if (object != qApp || event->type() != QEvent::Quit)
        return false;
    request();
    return true;
}

void Quitting::request()
{
    tasks_.start([this]() -> Task<> {
        if (!decision || co_await decision())
            Q_EMIT decided();
    });
}

void Quitting::noteSessionEnd()
{
    sessionEnding_ = true;
    sessionGoesOn_ = Clock::shared().after(30s, [this] { sessionEnding_ = false; });
}
