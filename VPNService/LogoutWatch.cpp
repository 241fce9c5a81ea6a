#include "VPNService/LogoutWatch.h"

#include "Platform/tasks/BusCall.h"

#include <QDBusArgument>

#include <unistd.h>

namespace {

constexpr auto service = "org.freedesktop.login1";
constexpr auto path = "/org/freedesktop/login1";
constexpr auto manager = "org.freedesktop.login1.Manager";
constexpr auto properties = "org.freedesktop.DBus.Properties";

/// The reply's one value; nothing after an error.
Task<std::optional<QDBusArgument>> ask(QDBusConnection bus, QDBusMessage question, QString signature)
{
    const auto reply = co_await answerTo(question, bus);
    if (reply.type() != QDBusMessage::ReplyMessage || reply.signature() != signature)
        co_return std::nullopt;
    co_return reply.arguments().first().value<QDBusArgument>();
}

QStringList ownSessionsIn(const QDBusArgument &list)
{
    QStringList paths;
    for (list.beginArray(); !list.atEnd(); list.endStructure()) {
        QString id, name, seat;
        uint user = 0;
        QDBusObjectPath session;
        list.beginStructure();
        list >> id >> user >> name >> seat >> session;
        if (user == getuid())
            paths << session.path();
    }
    list.endArray();
    return paths;
}

} // namespace

LogoutWatch::LogoutWatch(std::function<void()> tell, const QDBusConnection &bus) : tell_(std::move(tell)), bus_(bus)
{
    for (const auto *signal : {"SessionNew", "SessionRemoved"})
        bus_.connect(service, path, manager, signal, this, SLOT(lookAgain()));
    bus_.connect(service, {}, properties, "PropertiesChanged", this, SLOT(lookAgain()));
    lookAgain();
}

void LogoutWatch::lookAgain()
{
    // A look that is under way may have missed a new session.
    tasks_.endAll();
    tasks_.start(look());
}

Task<> LogoutWatch::look()
{
    const auto isLoggedIn = co_await hasGraphicalSession();
    if (isLoggedIn == true && !whileLoggedIn_) {
        whileLoggedIn_ = Clock::shared().every(lookPeriod, [this] { lookAgain(); });
    } else if (isLoggedIn == false && whileLoggedIn_) {
        whileLoggedIn_.reset();
        tell_();
    }
}

Task<std::optional<bool>> LogoutWatch::hasGraphicalSession()
{
    const auto list =
        co_await ask(bus_, QDBusMessage::createMethodCall(service, path, manager, "ListSessions"), "a(susso)");
    if (!list)
        co_return std::nullopt;
    for (const auto &session : ownSessionsIn(*list)) {
        auto question = QDBusMessage::createMethodCall(service, session, properties, "GetAll");
        const auto answer = co_await ask(bus_, question << "org.freedesktop.login1.Session", "a{sv}");
        if (!answer)
            co_return std::nullopt;
        const auto facts = qdbus_cast<QVariantMap>(*answer);
        if (QStringList{"x11", "wayland", "mir"}.contains(facts["Type"].toString()) && facts["State"] != "closing")
            co_return true;
    }
    co_return false;
}
