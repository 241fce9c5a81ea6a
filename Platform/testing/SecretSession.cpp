#include "Platform/testing/SecretSession.h"

#include "Platform/testing/TestWorld.h"

#include <QtDBus>

static const QString connectionName = "SecretSession";
static const QString loginCollection = "/org/freedesktop/secrets/collection/login";

SecretSession::SecretSession()
{
    qputenv("XDG_CONFIG_HOME", folder_.path().toUtf8());
    // No prompt appears on the desktop of the one who runs the tests.
    qunsetenv("DISPLAY");
    qunsetenv("WAYLAND_DISPLAY");

    bus_.start("dbus-daemon", {"--session", "--nofork", "--print-address"});
    waitUntil([this] { return bus_.canReadLine(); });
    const auto address = bus_.readLine().trimmed();
    qputenv("DBUS_SESSION_BUS_ADDRESS", address);
    const auto bus = QDBusConnection::connectToBus(QString::fromUtf8(address), connectionName);

    auto environment = QProcessEnvironment::systemEnvironment();
    environment.insert("XDG_DATA_HOME", folder_.path());
    environment.insert("XDG_RUNTIME_DIR", folder_.path());
    keyring_.setProcessEnvironment(environment);
    keyring_.start("gnome-keyring-daemon", {"--foreground", "--unlock", "--components=secrets"});
    keyring_.write("password");
    keyring_.closeWriteChannel();
    waitUntil([&] { return bus.interface()->isServiceRegistered("org.freedesktop.secrets").value(); });
}

QDBusConnection SecretSession::bus() const
{
    return QDBusConnection(connectionName);
}

void SecretSession::clear()
{
    const QDBusInterface login("org.freedesktop.secrets", loginCollection, "org.freedesktop.Secret.Collection", bus());
    for (const auto &item : login.property("Items").value<QList<QDBusObjectPath>>())
        QDBusInterface(login.service(), item.path(), "org.freedesktop.Secret.Item", bus()).call("Delete");
}

void SecretSession::lock()
{
    auto call = QDBusMessage::createMethodCall("org.freedesktop.secrets", "/org/freedesktop/secrets",
                                               "org.freedesktop.Secret.Service", "Lock");
    call << QVariant::fromValue(QList<QDBusObjectPath>{QDBusObjectPath(loginCollection)});
    bus().call(call);
}

void SecretSession::end()
{
    QDBusConnection::disconnectFromBus(connectionName);
    // The bus first: it would start another keyring.
    for (auto *process : {&bus_, &keyring_}) {
        process->terminate();
        process->waitForFinished();
    }
}
