#include "Platform/desktop/LoopbackPage.h"

#include "Platform/files/Files.h"

#include <QTcpSocket>
#include <QUrlQuery>

#include <unistd.h>

namespace {

constexpr qint64 longestRequest = 64 * 1024;

/// As the kernel's tables write it: the bytes that go over the wire, read as a number of this machine.
QByteArray inTable(quint32 word)
{
    return QByteArray::number(qToBigEndian(word), 16).toUpper().rightJustified(8, '0');
}

/// Whether our own user has opened the other end of a connection. A browser in a sandbox has its user's number too.
bool isFromOurUser(const QTcpSocket &socket)
{
    const auto end = [](const QHostAddress &address, quint16 port) {
        return inTable(address.toIPv4Address()) + ':' + QByteArray::number(port, 16).toUpper().rightJustified(4, '0');
    };
    const auto theirs = end(socket.peerAddress(), socket.peerPort());
    const auto ours = end(socket.localAddress(), socket.localPort());
    // A program may reach an IPv4 address by a socket for IPv6.
    const auto mapped = inTable(0) + inTable(0) + inTable(0xffff);
    for (const auto &[table, prefix] : {std::pair("tcp", QByteArray()), std::pair("tcp6", mapped)}) {
        const auto ends = ' ' + prefix + theirs + ' ' + prefix + ours + ' ';
        for (const auto &row : Files::read(QStringLiteral("/proc/net/") + table).value_or("").split('\n')) {
            constexpr int user = 7;
            if (row.contains(ends))
                return row.simplified().split(' ').value(user).toUInt() == getuid();
        }
    }
    return false;
}

} // namespace

LoopbackPage::LoopbackPage()
{
    if (!server_.listen(QHostAddress::LocalHost))
        qWarning("No port for a page of the browser: %s", qPrintable(server_.errorString()));
    QObject::connect(&server_, &QTcpServer::newConnection, [this] { receive(); });
}

QString LoopbackPage::url() const
{
    return server_.isListening() ? QStringLiteral("http://127.0.0.1:%1/").arg(server_.serverPort()) : QString();
}

QString LoopbackPage::leadingTo(const QString &link)
{
    // Pages that the person reads may ask here too, and must not use up a link that counts once.
    const auto name = QUuid::createUuid().toString(QUuid::Id128);
    links_.insert('/' + name, QUrl(link).toEncoded());
    return url().isEmpty() ? QString() : url() + name;
}

void LoopbackPage::receive()
{
    while (auto *socket = server_.nextPendingConnection()) {
        if (!isFromOurUser(*socket)) {
            // Of another user, or ended already.
            qWarning("A connection to the browser's page is not our own user's, and gets nothing");
            delete socket;
            continue;
        }
        socket->setReadBufferSize(longestRequest);
        QObject::connect(socket, &QTcpSocket::readyRead, [=, this] { answer(*socket); });
        QObject::connect(socket, &QTcpSocket::disconnected, socket, &QObject::deleteLater);
    }
}

void LoopbackPage::answer(QTcpSocket &socket) const
{
    if (!socket.peek(longestRequest).contains("\r\n\r\n"))
        return;
    const auto asked = QUrl::fromEncoded(socket.readAll().split(' ').value(1));
    const auto link = links_.value(asked.path());
    const auto text = link.isEmpty() && onReturn ? onReturn(QUrlQuery(asked)) : std::nullopt;
    socket.write(!link.isEmpty() ? "HTTP/1.1 302 Found\r\nLocation: " + link
                     : text      ? "HTTP/1.1 200 OK"
                                 : "HTTP/1.1 404 Not Found");
    socket.write("\r\nContent-Type: text/html; charset=utf-8\r\nCache-Control: no-store\r\nConnection: close\r\n\r\n");
    if (text) {
        socket.write("<!doctype html><meta name=color-scheme content='light dark'>"
                     "<p dir=auto style='font: 1.2em sans-serif; text-align: center; margin-top: 30vh'>"
                     + text->toHtmlEscaped().toUtf8());
    }
    socket.flush();
    socket.disconnectFromHost();
}
