/*
 * Plays the system's login manager on a private bus and checks which sets of sessions a
 * LogoutWatch takes for a logout. The fake answers from a session list that the test sets and
 * counts its replies. The test changes the list, prompts the watch by a signal or by the clock,
 * and waits for the expected replies before it looks at how often the watch has told.
 */
#include "VPNService/LogoutWatch.h"

#include "Platform/testing/SecretSession.h"
#include "Platform/testing/TestWorld.h"

#include <gtest/gtest.h>

#include <QtDBus>

#include <unistd.h>

namespace {

constexpr auto path = "/org/freedesktop/login1";

class LoginManager : public QDBusVirtualObject {
public:
    struct Session {
        QString type;
        QString state;
        // By default a session belongs to whoever runs the test; another uid makes it somebody
        // else's.
        uint user = getuid();
    };

    explicit LoginManager(const QDBusConnection &bus) : bus_(bus)
    {
        bus_.registerVirtualObject(path, this, QDBusConnection::SubPath);
        bus_.registerService("org.freedesktop.login1");
    }
    void announce() { bus_.send(QDBusMessage::createSignal(path, "org.freedesktop.login1.Manager", "SessionNew")); }

    /// Without a value, every call fails.
    std::optional<QList<Session>> sessions;
    int answers = 0;

private:
    QString introspect(const QString &) const override { return {}; }
    bool handleMessage(const QDBusMessage &call, const QDBusConnection &) override
    {
        // The reply goes out in a later turn of the event loop, and the sessions are read only
        // then, not when the call arrives.
        QMetaObject::invokeMethod(
            this,
            [this, call] {
                bus_.send(sessions ? call.createReply(answer(call)) : call.createErrorReply(QDBusError::Failed, "no"));
                ++answers;
            },
            Qt::QueuedConnection);
        return true;
    }
    QVariant answer(const QDBusMessage &call) const
    {
        // The number at the end of the path is the index in the list: ".../session/1" gives the
        // second session. An index beyond the end gives empty strings.
        if (call.member() == "GetAll") {
            const auto session = sessions->value(call.path().section('/', -1).toInt());
            return QVariantMap{{"Type", session.type}, {"State", session.state}};
        }
        // Whatever else is called gets the list of sessions.
        QDBusArgument list;
        list.beginArray(qDBusRegisterMetaType<Row>());
        for (int i = 0; i < sessions->size(); ++i)
            list << Row{i, sessions->at(i).user};
        list.endArray();
        return QVariant::fromValue(list);
    }

    struct Row {
        int number = 0;
        uint user = 0;

        friend QDBusArgument &operator<<(QDBusArgument &out, const Row &row)
        {
            out.beginStructure();
            out << QString() << row.user << QString() << QString()
                << QDBusObjectPath(QString("%1/session/%2").arg(path).arg(row.number));
            out.endStructure();
            return out;
        }
        // Registering the type takes both operators, but the fake only ever writes rows.
        friend const QDBusArgument &operator>>(const QDBusArgument &in, Row &) { return in; }
    };

    QDBusConnection bus_;
};

} // namespace

TEST(LogoutWatchTest, OnlyTheEndOfTheLastGraphicalSessionIsALogout)
{
    using Sessions = QList<LoginManager::Session>;
    TestWorld world;
    SecretSession session;
    LoginManager manager(session.bus());
    const auto bus = QDBusConnection::connectToBus(qEnvironmentVariable("DBUS_SESSION_BUS_ADDRESS"), "watch");
    int told = 0;
    const LogoutWatch watch([&] { ++told; }, bus);
    // A missing reply fails the wait. The count starts anew each time, since the closing call is
    // counted too.
    const auto waitForAnswers = [&](int count) {
        waitUntil([&] { return manager.answers == count; });
        // This reply comes after the others.
        const QDBusPendingCallWatcher last(
            bus.asyncCall(QDBusMessage::createMethodCall("org.freedesktop.login1", path, "org.example", "Last")));
        waitUntil([&] { return last.isFinished(); });
        manager.answers = 0;
        settle();
    };
    // The watch has asked once by itself, and that call failed, as there are no sessions yet.
    waitForAnswers(1);

    // The number is one call for the list and one for each session of this user: a tty and an x11
    // make three, while another user's session adds none. A failed list ends it at one.
    const std::pair<std::optional<Sessions>, int> noLogouts[] = {
        {Sessions{{"tty", "active"}, {"x11", "closing"}}, 3},
        {Sessions{{"wayland", "active"}}, 2},
        {Sessions{{"wayland", "online"}, {"x11", "active", getuid() + 1}}, 2},
        {std::nullopt, 1},
        {Sessions{{"wayland", "closing"}, {"x11", "active"}}, 3}};
    for (const auto &[sessions, calls] : noLogouts) {
        manager.sessions = sessions;
        manager.announce();
        waitForAnswers(calls);
        EXPECT_EQ(told, 0);
    }

    // Neither the tty nor another user's desktop keeps this user's session from having ended. No
    // signal comes this time, so the periodic look must find it.
    manager.sessions = Sessions{{"x11", "closing"}, {"tty", "active"}, {"x11", "active", getuid() + 1}};
    world.advance(LogoutWatch::lookPeriod);
    waitUntil([&] { return told == 1; });
}
