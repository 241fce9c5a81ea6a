#pragma once

#include "Platform/http/Request.h"
#include "Platform/testing/TestAuthority.h"

class QTcpSocket;

struct TestAnswer {
    int status = 200;
    Headers headers;
    QByteArray body;
    /// How long the server thinks, on the test's clock.
    Seconds delay{};
    /// Ends the connection after so many bytes of the body.
    std::optional<qsizetype> cutAfter;
    /// Never answers.
    bool silent = false;
    /// Sent in place of status, headers and body; then the connection ends.
    std::optional<QByteArray> raw;
    /// Sends nothing, and leaves the connection to this.
    std::function<void(QTcpSocket &)> takeOver;
};

struct TestServerOptions {
    /// Any of 127.0.0.0/8: several servers can share one port, as the hosts of one service do.
    QString address = "127.0.0.1";
    /// 0 takes a free one.
    quint16 port = 0;
    QSsl::SslProtocol protocol = QSsl::TlsV1_2OrLater;
    /// How long a connection waits for TLS to begin, on the test's clock.
    Seconds handshakeDelay{};
    /// In place of HTTP/1.1; see TestHTTP2Connection.
    bool http2 = false;
};

/// An HTTPS server on loopback that answers as a test says, and remembers what it was asked.
///
///     TestServer server(authority.issue({"localhost"}));
///     server.answer = [](const Request &request) { return TestAnswer{.body = request.url.toUtf8()}; };
///     const auto response = await(session.send({.url = server.url("/profile")}));
class TestServer {
public:
    explicit TestServer(const TestIdentity &identity, const TestServerOptions &options = {});
    ~TestServer();

    QString url(const QString &path, const QString &host = "localhost") const;
    quint16 port() const;

    /// What `url` holds of a received request is its path and query.
    std::function<TestAnswer(const Request &)> answer = [](const Request &) { return TestAnswer(); };
    QList<Request> requests;
    /// The connections that arrived, and those that got as far as TLS was agreed on.
    int arrivals = 0;
    int connections = 0;

private:
    class Connection;
    class Listener;
    std::unique_ptr<Listener> server_;
};
