/*
 * Holds the building blocks that the diagnosis checks share: a wrapper that times a probe and
 * turns its errors into findings, connections with and without TLS, and a minimal HTTP request.
 * The probe functions report trouble by throwing and return only on success, so they are meant to
 * run inside measured.
 */
#include "TAVIONE/diagnosis/Probing.h"

#include "Platform/network/Address.h"
#include "Platform/tasks/Timing.h"
#include "Platform/texts/Format.h"
#include "Platform/tls/Connection.h"

Task<Finding> measured(Task<Finding> probe, Seconds limit)
{
    const auto start = Clock::shared().uptime();
    Finding finding;
    try {
        finding = co_await withTimeout(limit, std::move(probe));
    } catch (const TimedOut &) {
        finding = Finding::failure("timeout");
    } catch (const std::exception &) {
        finding = Finding::failure(formatted(u"%@", std::current_exception()));
    }
    // Failures and timeouts are timed too, in whole milliseconds.
    finding.ms = qint64((Clock::shared().uptime() - start) / 1ms);
    co_return finding;
}

Task<Finding> probeTCP(QString host, quint16 port)
{
    co_await Connection::open(host, port, {}, Route::OutsideTunnel);
    co_return Finding::passed();
}

Task<Finding> probeTLS(QString host, quint16 port, QString serverName)
{
    co_await openTLS(host, port, serverName);
    co_return Finding::passed();
}

Task<std::shared_ptr<Connection>> openTLS(QString host, quint16 port, QString serverName)
{
    TLSOptions tls{.serverName = serverName};
    if (!parseAddress(serverName).isNull())
        tls.accepts = [](const auto &) { return true; };
    return Connection::open(host, port, tls, Route::OutsideTunnel);
}

Task<HTTPHead> askFor(std::shared_ptr<Connection> connection, QString host, QString path)
{
    constexpr qsizetype longestHead = 64 << 10;
    // The characters listed stay as they are, so a space becomes %20 while an existing %20 isn't
    // encoded twice. "Connection: close" asks the server to end the connection after the body, so
    // a reader without a byte count can recognise the end.
    co_await connection->send("GET " + QUrl::toPercentEncoding(path, "/?=&%") + " HTTP/1.1\r\nHost: "
                              + QUrl::toPercentEncoding(host, ":") + "\r\nConnection: close\r\n\r\n");
    QByteArray received;
    while (!received.contains("\r\n\r\n")) {
        const auto more = co_await connection->receive();
        // The size is checked before the new piece is added, so the buffer can pass 64 KiB by one
        // piece. An empty piece means that the connection ended before the head did.
        if (more.isEmpty() || received.size() > longestHead)
            throw ConnectionError(ConnectionError::Kind::Other, 0, "no HTTP answer");
        received += more;
    }
    const auto bodyStart = received.indexOf("\r\n\r\n") + 4;
    const auto head = QString::fromLatin1(received.first(bodyStart));
    // The leading line break keeps Content-Location from matching.
    static const QRegularExpression location(R"(\nlocation:[ \t]*(\S+))", QRegularExpression::CaseInsensitiveOption);
    // "HTTP/1.1 302 Found" gives 302; a status that isn't a number gives 0.
    co_return HTTPHead{head.section('\r', 0, 0).section(' ', 1, 1).toInt(), location.match(head).captured(1),
                       received.size() - bodyStart};
}
