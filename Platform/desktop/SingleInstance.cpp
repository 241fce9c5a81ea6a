#include "Platform/desktop/SingleInstance.h"

#include "Platform/files/Files.h"

#include <QLocalSocket>

static QString placeOf(const QString &name)
{
    return QStandardPaths::writableLocation(QStandardPaths::RuntimeLocation) + "/" + name;
}

/// As two programs on one screen have it, though one may say ":0.0" for ":0", and a path for "wayland-0".
static QString screenIn(const QByteArray &variable)
{
    static const QRegularExpression part(R"((:\d+)\.\d+\z)");
    return QString::fromUtf8(variable).section('/', -1).replace(part, R"(\1)");
}

bool SingleInstance::isRunning(const QString &name)
{
    qint64 process = 0;
    QString host, program;
    // A crashed instance leaves its lock behind, and its number to others.
    return QLockFile(placeOf(name) + ".lock").getLockInfo(&process, &host, &program)
        && QFileInfo(QString("/proc/%1/exe").arg(process)).symLinkTarget().section('/', -1).startsWith(program);
}

SingleInstance::SingleInstance(const QString &name) : place_(placeOf(name) + ".socket"), lock_(placeOf(name) + ".lock")
{
    lock_.setStaleLockTime(0);
    lock_.tryLock(0);
    if (!isFirst())
        return;
    // A crashed instance leaves its socket behind.
    QLocalServer::removeServer(place_);
    server_.setSocketOptions(QLocalServer::UserAccessOption);
    connect(&server_, &QLocalServer::newConnection, this, &SingleInstance::receive);
    if (!server_.listen(place_))
        qWarning("Nobody can hand over links: %s", qPrintable(server_.errorString()));
}

bool SingleInstance::isInOtherSession() const
{
    qint64 process = 0;
    QString host, program;
    lock_.getLockInfo(&process, &host, &program);
    for (const auto &variable : Files::read(QString("/proc/%1/environ").arg(process)).value_or("").split('\0')) {
        const auto name = variable.left(variable.indexOf('='));
        if (name != "DISPLAY" && name != "WAYLAND_DISPLAY")
            continue;
        const auto theirs = screenIn(variable.mid(name.size() + 1)), ours = screenIn(qgetenv(name.constData()));
        if (!theirs.isEmpty() && !ours.isEmpty() && theirs != ours)
            return true;
    }
    return false;
}

bool SingleInstance::handOver(const QStringList &links) const
{
    QLocalSocket socket;
    // The first instance may be a moment short of listening.
    for (const QDeadlineTimer limit(2000); !limit.hasExpired(); QThread::msleep(20)) {
        socket.connectToServer(place_, QIODevice::WriteOnly);
        if (!socket.waitForConnected(500))
            continue;
        socket.write(links.join('\n').toUtf8());
        socket.disconnectFromServer();
        return socket.state() == QLocalSocket::UnconnectedState || socket.waitForDisconnected(2000);
    }
    qWarning("The running instance doesn't answer");
    return false;
}

void SingleInstance::receive()
{
    while (auto *socket = server_.nextPendingConnection()) {
        connect(socket, &QLocalSocket::disconnected, this, [this, socket] {
            socket->deleteLater();
            const auto links = QString::fromUtf8(socket->readAll()).split('\n', Qt::SkipEmptyParts);
            if (links.isEmpty())
                Q_EMIT reopened();
            else
                Q_EMIT linksArrived(links);
        });
    }
}
