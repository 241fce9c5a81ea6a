#include "Platform/network/MeteredWatch.h"

#include "Platform/tasks/BusCall.h"

#include <QDBusVariant>

namespace {

constexpr auto service = "org.freedesktop.NetworkManager";
constexpr auto path = "/org/freedesktop/NetworkManager";
constexpr auto properties = "org.freedesktop.DBus.Properties";

} // namespace

MeteredWatch::MeteredWatch(std::function<void(bool)> tell, const QDBusConnection &bus)
    : tell_(std::move(tell)), bus_(bus)
{
    bus_.connect(service, path, properties, "PropertiesChanged", this, SLOT(lookAgain()));
    lookAgain();
}

void MeteredWatch::lookAgain()
{
    // A look that is under way may have missed the change.
    tasks_.endAll();
    tasks_.start(look());
}

Task<> MeteredWatch::look()
{
    auto question = QDBusMessage::createMethodCall(service, path, properties, "Get");
    const auto reply = co_await answerTo(question << service << "Metered", bus_);
    // Yes, no, and the guesses that it is and that it isn't.
    const auto answer = reply.arguments().value(0).value<QDBusVariant>().variant().toUInt();
    tell_(answer == 1 || answer == 3);
}

// Here, so that it doesn't bring the library's other objects, and with them the windows, into a small program.
#include "moc_MeteredWatch.cpp"
