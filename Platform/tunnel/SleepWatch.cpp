#include "Platform/tunnel/SleepWatch.h"

#include <QDBusMessage>

namespace {

constexpr auto service = "org.freedesktop.login1";
constexpr auto path = "/org/freedesktop/login1";
constexpr auto interface = "org.freedesktop.login1.Manager";

} // namespace

SleepWatch::SleepWatch(std::function<void(bool)> tell, const QDBusConnection &bus) : tell_(std::move(tell)), bus_(bus)
{
    bus_.connect(service, path, interface, "PrepareForSleep", this, SLOT(prepareForSleep(bool)));
    delaySleep();
}

void SleepWatch::prepareForSleep(bool isAsleep)
{
    tell_(isAsleep);
    if (isAsleep)
        lock_.reset();
    else
        delaySleep();
}

void SleepWatch::delaySleep()
{
    auto call = QDBusMessage::createMethodCall(service, path, interface, "Inhibit");
    call << "sleep" << QCoreApplication::applicationName() << "Pausing the tunnel" << "delay";
    lock_ = bus_.asyncCall(call);
}

// Here, so that it doesn't bring the library's other objects, and with them the windows, into a small program.
#include "moc_SleepWatch.cpp"
