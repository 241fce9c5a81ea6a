#include "Platform/desktop/SingleInstance.h"

#include <QLocalSocket>

static QString placeOf(const QString &name)
{
    return QStandardPaths::writableLocation(QStandardPaths::RuntimeLocation) + "/" + name;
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
