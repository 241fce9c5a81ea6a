#include "Platform/testing/EmptyBus.h"

#include "Platform/testing/TestWorld.h"

EmptyBus::EmptyBus()
{
    QFile config(folder_.filePath("bus.conf"));
    config.open(QFile::WriteOnly);
    config.write("<busconfig><listen>unix:tmpdir=/tmp</listen><policy context='default'><allow own='*'/>"
                 "<allow send_destination='*'/><allow receive_sender='*'/></policy></busconfig>");
    config.close();
    daemon_.start("dbus-daemon", {"--config-file", config.fileName(), "--nofork", "--print-address"});
    waitUntil([this] { return daemon_.canReadLine(); });
    address_ = QString::fromUtf8(daemon_.readLine().trimmed());
}

EmptyBus::~EmptyBus()
{
    for (const auto &name : names_)
        QDBusConnection::disconnectFromBus(name);
    daemon_.terminate();
    daemon_.waitForFinished();
}

QDBusConnection EmptyBus::join()
{
    names_ << QUuid::createUuid().toString();
    return QDBusConnection::connectToBus(address_, names_.last());
}
