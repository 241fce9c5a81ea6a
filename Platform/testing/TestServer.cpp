/*
 * Serves HTTPS to the program under test. A Listener counts each socket and may hold it back
 * before TLS; once encrypted, it gets a Connection or a TestHTTP2Connection, which reads requests,
 * records them in the TestServer and asks its answer function what to send. The handshake's delay
 * and, over HTTP/1.1, an answer's delay run on Clock::shared(), so under a clock that stands still
 * they end only when the test advances it.
 */
#include "Platform/testing/TestServer.h"

#include "Platform/http/URLError.h"
#include "Platform/testing/TestHTTP2Connection.h"

#include <QSslConfiguration>
#include <QSslServer>
#include <QSslSocket>

class TestServer::Listener : public QSslServer {
public:
    Listener(Seconds delay, int &arrivals) : delay_(delay), arrivals_(arrivals) {}

private:
    void incomingConnection(qintptr socket) override
    {
        // Counted ahead of the delay, so a test can see a connection that is still waiting for
        // TLS.
        ++arrivals_;
        // The timer has to be kept, since a TestClock holds its entries only weakly and would
        // forget the call.
        if (delay_.count() > 0)
            delayed_[socket] = Clock::shared().after(delay_, [=, this] { QSslServer::incomingConnection(socket); });
        else
            QSslServer::incomingConnection(socket);
    }

    Seconds delay_;
    int &arrivals_;
    std::unordered_map<qintptr, Timer> delayed_;
};

class TestServer::Connection : public QObject {
public:
    Connection(TestServer &server, QTcpSocket *socket) : QObject(socket), server_(server), socket_(*socket)
    {
        // Otherwise an answer waits for an acknowledgement in real time, while a test's clock runs past every limit.
        socket->setSocketOption(QAbstractSocket::LowDelayOption, 1);
        connect(socket, &QTcpSocket::readyRead, this, &Connection::read);
        connect(socket, &QTcpSocket::disconnected, socket, &QObject::deleteLater);
        // The first request may have arrived before readyRead was connected.
        read();
    }

private:
    /// Takes one whole request at a time; the next one waits until this one is answered.
    void read()
    {
        received_ += socket_.readAll();
        const auto headEnd = received_.indexOf("\r\n\r\n");
        // What arrives during an answer stays in `received_` until write() calls read() again.
        if (answering_ || headEnd < 0)
            return;
        const auto lines = QString::fromUtf8(received_.left(headEnd)).split("\r\n");
        const auto start = lines.first().split(' ');
        Request request{.method = start.value(0), .url = start.value(1)};
        for (const auto &line : lines.mid(1)) {
            const auto colon = line.indexOf(':');
            request.headers.add(line.left(colon), line.mid(colon + 1).trimmed());
        }
        const auto length = request.headers.value("Content-Length");
        // With the head ending at 50 and a Content-Length of 10, the request takes 50 + 4 + 10 =
        // 64 bytes. Without the header the length reads as 0, and the request ends at the blank
        // line.
        const auto bodyEnd = headEnd + 4 + length.toLongLong();
        if (received_.size() < bodyEnd)
            return;
        // A Content-Length of 0 gives an empty body, a missing one gives none.
        if (!length.isNull())
            request.body = received_.mid(headEnd + 4, length.toLongLong());
        received_.remove(0, bodyEnd);

        server_.requests << request;
        answering_ = true;
        const auto answer = server_.answer(request);
        if (answer.delay.count() > 0)
            delay_ = Clock::shared().after(answer.delay, [=, this] { write(answer, request.method == "HEAD"); });
        else
            write(answer, request.method == "HEAD");
    }

    void write(const TestAnswer &answer, bool headOnly)
    {
        // `answering_` stays true, so later requests on this connection are not taken either.
        if (answer.silent)
            return;
        if (answer.takeOver) {
            // Keeps read() from taking bytes meant for the new owner. The link that deletes the
            // socket on disconnect is the socket's own and stays.
            socket_.disconnect(this);
            return answer.takeOver(socket_);
        }
        if (answer.raw) {
            socket_.write(*answer.raw);
            socket_.disconnectFromHost();
            return;
        }
        auto headers = answer.headers;
        // A length set by the test is kept, even if it differs from the body. HEAD gets the length
        // of the body it leaves out.
        if (headers.value("Content-Length").isNull() && answer.status != 204 && answer.status != 304)
            headers.set("Content-Length", QString::number(answer.body.size()));
        QString head = QStringLiteral("HTTP/1.1 %1 Status\r\n").arg(answer.status);
        for (const auto &[name, value] : headers)
            head += name + ": " + value + "\r\n";
        socket_.write(head.toUtf8() + "\r\n");
        if (!headOnly)
            socket_.write(answer.body.left(answer.cutAfter.value_or(answer.body.size())));
        // A body of 100 bytes cut after 40 was still announced as 100, so the client sees it break
        // off.
        if (answer.cutAfter) {
            socket_.disconnectFromHost();
            return;
        }
        answering_ = false;
        // The next request may be buffered whole already, with no further readyRead to announce
        // it.
        read();
    }

    TestServer &server_;
    QTcpSocket &socket_;
    QByteArray received_;
    bool answering_ = false;
    Timer delay_;
};

TestServer::TestServer(const TestIdentity &identity, const TestServerOptions &options)
    : server_(std::make_unique<Listener>(options.handshakeDelay, arrivals))
{
    auto configuration = QSslConfiguration::defaultConfiguration();
    configuration.setLocalCertificateChain(identity.chain);
    configuration.setPrivateKey(identity.key);
    configuration.setProtocol(options.protocol);
    configuration.setPeerVerifyMode(QSslSocket::VerifyNone);
    if (options.http2)
        configuration.setAllowedNextProtocols({"h2"});
    server_->setSslConfiguration(configuration);
    if (!server_->listen(QHostAddress(options.address), options.port))
        qFatal("The test server cannot listen on %s: %s", qPrintable(options.address),
               qPrintable(server_->errorString()));
    QObject::connect(server_.get(), &QTcpServer::pendingConnectionAvailable, server_.get(),
                     [this, http2 = options.http2] {
                         while (auto *socket = server_->nextPendingConnection()) {
                             ++connections;
                             if (http2)
                                 new TestHTTP2Connection(*this, socket);
                             else
                                 new Connection(*this, socket);
                         }
                     });
}

// Defaulted here because the unique_ptr needs the complete Listener to delete it.
TestServer::~TestServer() = default;

QString TestServer::url(const QString &path, const QString &host) const
{
    return QStringLiteral("https://%1:%2%3").arg(host).arg(port()).arg(path);
}

quint16 TestServer::port() const
{
    return server_->serverPort();
}
