#include "Platform/network/Datagram.h"

#include "Platform/tasks/Timing.h"

#include <QScopeGuard>

#include <netdb.h>
#include <sys/socket.h>
#include <unistd.h>

static void failWith(int error)
{
    if (error != 0)
        throw ConnectionError(ConnectionError::Kind::System, error, strerror(error));
}

static void check(ssize_t result)
{
    failWith(result < 0 ? errno : 0);
}

// QUdpSocket swallows refusals.
Task<> sendDatagram(QString host, quint16 port, QByteArray bytes, Seconds wait, Route route)
{
    const auto address = (co_await Network::shared().resolve(host)).first();
    const addrinfo hints{.ai_flags = AI_NUMERICHOST | AI_NUMERICSERV, .ai_socktype = SOCK_DGRAM};
    addrinfo *target = nullptr;
    if (getaddrinfo(qPrintable(address.toString()), QByteArray::number(port).constData(), &hints, &target) != 0)
        failWith(EADDRNOTAVAIL);
    const auto freeing = qScopeGuard([target] { freeaddrinfo(target); });

    const int socket = ::socket(target->ai_family, SOCK_DGRAM | SOCK_NONBLOCK | SOCK_CLOEXEC, 0);
    check(socket);
    const auto closing = qScopeGuard([socket] { close(socket); });
    if (const auto name = Network::shared().interfaceFor(route).toUtf8(); !name.isEmpty() && !address.isLoopback())
        check(setsockopt(socket, SOL_SOCKET, SO_BINDTODEVICE, name.constData(), socklen_t(name.size())));
    check(connect(socket, target->ai_addr, target->ai_addrlen));
    check(send(socket, bytes.constData(), size_t(bytes.size()), 0));

    if (!co_await sleep(wait))
        throw TaskCancelled();
    int error = 0;
    socklen_t size = sizeof error;
    check(getsockopt(socket, SOL_SOCKET, SO_ERROR, &error, &size));
    failWith(error);
}
