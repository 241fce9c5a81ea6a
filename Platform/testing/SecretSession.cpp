#include "Platform/testing/SecretSession.h"

#include "Platform/testing/TestWorld.h"

#include <QtDBus>

static const QString connectionName = "SecretSession";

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

void SecretSession::lock()
{
    auto call = QDBusMessage::createMethodCall("org.freedesktop.secrets", "/org/freedesktop/secrets",
                                               "org.freedesktop.Secret.Service", "Lock");
    const QDBusObjectPath login("/org/freedesktop/secrets/collection/login");
    call << QVariant::fromValue(QList<QDBusObjectPath>{login});
    QDBusConnection(connectionName).call(call);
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
