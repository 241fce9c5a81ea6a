/*
 * Opens Connections to real sockets on loopback addresses and checks what comes of it: the bytes,
 * the negotiated protocol, or the kind of error. EchoServer speaks TLS with a certificate for
 * api.example and keeps what it received, so a test can tell whether anything was sent after a
 * refusal. Plain QTcpServers play the partners that hang up or stay silent. Names and interfaces
 * come from the test's network, while the sockets themselves work in real time.
 */
#include "Platform/tls/Connection.h"
#include "Platform/testing/TestAuthority.h"
#include "Platform/testing/TestWorld.h"
#include "Platform/trust/TrustRoots.h"

#include <gtest/gtest.h>

#include <QSslConfiguration>
#include <QSslServer>
#include <QSslSocket>

namespace {

/// Answers each connection with what it got, and closes after "bye".
class EchoServer : public QSslServer {
public:
    // Offers h2 alone, so a client that also names http/1.1 has to end at h2. The system picks a
    // free port, which serverPort() tells.
    explicit EchoServer(const TestIdentity &identity)
    {
        auto settings = QSslConfiguration::defaultConfiguration();
        settings.setLocalCertificateChain(identity.chain);
        settings.setPrivateKey(identity.key);
        settings.setAllowedNextProtocols({"h2"});
        setSslConfiguration(settings);
        // QSslServer hands out a socket only after its handshake, so the protocol and version can
        // be read at once.
        connect(this, &QTcpServer::pendingConnectionAvailable, this, [this] {
            auto *socket = static_cast<QSslSocket *>(nextPendingConnection());
            name = socket->sslConfiguration().nextNegotiatedProtocol();
            version = socket->sessionProtocol();
            connect(socket, &QSslSocket::readyRead, this, [this, socket] {
                const auto bytes = socket->readAll();
                received += bytes;
                socket->write(bytes);
                // Disconnecting waits until the written bytes are sent, so the echo arrives whole
                // before the end.
                if (bytes.endsWith("bye"))
                    socket->disconnectFromHost();
            });
        });
        listen(QHostAddress::LocalHost);
    }

    QByteArray name;
    QSsl::SslProtocol version = QSsl::UnknownProtocol;
    QByteArray received;
};

class ConnectionTest : public testing::Test {
protected:
    ConnectionTest() { TrustRoots::shared().add(authority.certificate()); }

    /// What is thrown when the server is asked for by this name; success throws nothing.
    std::optional<ConnectionError> failure(quint16 port, std::optional<TLSOptions> options = {})
    {
        // Only a ConnectionError becomes a result; an error of another type goes on to the test
        // and fails it.
        try {
            await(Connection::open("127.0.0.1", port, options));
            return std::nullopt;
        } catch (const ConnectionError &error) {
            return error;
        }
    }

    TestWorld world;
    const TestAuthority authority;
    EchoServer server{authority.issue({"api.example"})};
};

} // namespace

TEST_F(ConnectionTest, CarriesBytesBothWaysUntilTheOtherSideCloses)
{
    // A TLS record holds at most 16,384 bytes, so this text needs at least 19 of them and the echo
    // can come in many parts. An empty part marks the end.
    const QByteArray large(300'000, 'x');
    const auto echoed = await([&]() -> Task<QByteArray> {
        const auto connection = co_await Connection::open(
            "127.0.0.1", server.serverPort(),
            {{.serverName = "api.example", .protocols = {"h2", "http/1.1"}, .highest = TLSVersion::v12}});
        co_await connection->send(large + "bye");
        QByteArray all;
        for (auto part = co_await connection->receive(); !part.isEmpty(); part = co_await connection->receive())
            all += part;
        co_return all;
    });
    EXPECT_EQ(echoed, large + "bye");
    EXPECT_EQ(server.name, "h2");
    EXPECT_EQ(server.version, QSsl::TlsV1_2);
}

TEST_F(ConnectionTest, ARefusedServerGetsNoByte)
{
    QList<QSslCertificate> seen;
    // Asks for the right name but says no by itself. It also keeps the certificates it was shown,
    // which must be the server's whole chain.
    const TLSOptions strict{.serverName = "api.example", .accepts = [&seen](const auto &presented) {
                                seen = presented;
                                return false;
                            }};
    // The first round fails over the name, the second over the answer of accepts; both must end as
    // a TLS error.
    for (const auto &options : {TLSOptions{.serverName = "other.example"}, strict}) {
        const auto error = failure(server.serverPort(), options);
        ASSERT_TRUE(error);
        EXPECT_EQ(error->kind, ConnectionError::Kind::TLS);
    }
    EXPECT_EQ(seen, server.sslConfiguration().localCertificateChain());
    EXPECT_EQ(server.received, "");
}

TEST_F(ConnectionTest, SaysWhyNothingAnswers)
{
    const auto port = server.serverPort();
    // The number stays known, but nobody listens there now, so the system refuses the connection.
    server.close();
    const auto refused = failure(port);
    ASSERT_TRUE(refused);
    EXPECT_TRUE(refused->isSystem(ECONNREFUSED)) << refused->what();
    QTcpServer rude;
    // Hangs up after the TCP connection and before any TLS. Depending on timing the client meets
    // an early end or a reset, so both are accepted below.
    QObject::connect(&rude, &QTcpServer::newConnection, &rude, [&] { rude.nextPendingConnection()->close(); });
    rude.listen(QHostAddress::LocalHost);
    const auto closed = failure(rude.serverPort(), TLSOptions{.serverName = "api.example"});
    ASSERT_TRUE(closed);
    EXPECT_TRUE(closed->kind == ConnectionError::Kind::TLS || closed->isSystem(ECONNRESET)) << closed->what();
    try {
        // The test's network was given no such name, so it fails at the lookup and the port plays
        // no part.
        await(Connection::open("unknown.example", port));
        FAIL();
    } catch (const ConnectionError &error) {
        EXPECT_EQ(error.kind, ConnectionError::Kind::DNS);
    }
}

TEST_F(ConnectionTest, TheNextAddressIsTriedWhileTheFirstIsSilent)
{
    // A full queue takes no more connections, and refuses none.
    QTcpServer silent;
    // On Linux a queue of size zero still has room for one connection, which the socket below
    // takes. Accepting is paused so that Qt doesn't empty the queue again.
    silent.setListenBacklogSize(0);
    // Both addresses of a name are tried at the same port, so this one listens at the server's
    // number on another loopback address.
    ASSERT_TRUE(silent.listen(QHostAddress("127.0.0.2"), server.serverPort()));
    silent.pauseAccepting();
    QTcpSocket queued;
    queued.connectToHost(silent.serverAddress(), silent.serverPort());
    ASSERT_TRUE(queued.waitForConnected());

    world.network.names["half.example"] = {silent.serverAddress(), server.serverAddress()};
    const auto opening = start(Connection::open("half.example", server.serverPort()));
    // Lets the opening get as far as its wait for the first address. Only then can advancing the
    // clock by 0.25 s end that wait and bring on the second address.
    settle();
    world.advance(0.25s);
    EXPECT_TRUE(waitUntil([&] { return opening.isDone(); }));
    EXPECT_NO_THROW(opening.result());
}

TEST_F(ConnectionTest, CancellingEndsAWaitAtOnce)
{
    // Accepts, and never says a word of TLS.
    QTcpServer silent;
    silent.listen(QHostAddress::LocalHost);
    const auto opening = start(Connection::open("127.0.0.1", silent.serverPort(), TLSOptions{}));
    // Makes sure that the TCP connection stands, so the cancelling falls into the wait for the
    // handshake.
    EXPECT_TRUE(waitUntil([&] { return silent.hasPendingConnections(); }));
    opening.cancel();
    settle();
    EXPECT_THROW(opening.result(), TaskCancelled);
}

TEST_F(ConnectionTest, NamesTheInterfaceItGoesThrough)
{
    // The connection runs over loopback, so its interface must be found by address; taking the
    // first entry would give eth0.
    world.network.all = {{.name = "eth0", .addresses = {QHostAddress("192.0.2.1")}},
                         {.name = "lo", .addresses = {QHostAddress(QHostAddress::LocalHost)}}};
    const auto connection = await(Connection::open("localhost", server.serverPort(), {}, Route::OutsideTunnel));
    EXPECT_EQ(connection->interfaceName(), "lo");
}
