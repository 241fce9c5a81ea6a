/*
 * Sends requests through Session to TLS servers on this machine and checks the answer, the error,
 * or what the server received. The fixture supplies a simulated network and clock, an authority
 * that is entered among the trust roots, a server with a certificate from it, and a session. A
 * test sets the server's answer, sends, and then reads the server's record of requests and its
 * count of connections, which show whether something was sent twice or a connection was kept.
 * Tests about time start a request, wait until the server has it, and then move the clock.
 */
#include "Platform/http/Session.h"
#include "Platform/tasks/Timing.h"
#include "Platform/testing/TestServer.h"
#include "Platform/testing/TestWorld.h"
#include "Platform/trust/Trust.h"
#include "Platform/trust/TrustRoots.h"

#include <gtest/gtest.h>

#include <QNetworkInterface>
#include <QTcpServer>
#include <QTcpSocket>

#include <sys/socket.h>

namespace {

// The order of the members matters: the server's certificate is issued by the authority, which
// must exist by then, and the session goes first when the test ends.
class SessionTest : public testing::Test {
protected:
    SessionTest()
    {
        TrustRoots::shared().add(authority.certificate());
        // Names are looked up in this table. One that isn't entered, like nowhere.test, can't be
        // found.
        world.network.names["api.test"] = world.network.names["other.test"] = {QHostAddress::LocalHost};
    }

    /// The error that a request ends with.
    URLError errorOf(Task<Response> request)
    {
        try {
            await(std::move(request));
        } catch (const URLError &error) {
            return error;
        }
        // This marks the test as failed but doesn't leave the function, so an error has to be
        // returned all the same. A test that expects Other can't pass by it.
        ADD_FAILURE() << "the request was answered";
        return URLError(URLError::Other);
    }
    URLError errorOf(const QString &path) { return errorOf(session.send({.url = server.url(path)})); }

    TestWorld world;
    TestAuthority authority;
    TestServer server{authority.issue({"localhost", "api.test", "other.test"})};
    Session session;
};

/// Goes by the pin of a certificate in the validated chain, as the service's clients do.
TrustDelegate pinned(const QSslCertificate &wanted)
{
    // The pin is computed once and captured by value, so the delegate doesn't depend on the
    // certificate living on.
    return [pin = publicKeyPin(wanted)](const QString &host, const QList<QSslCertificate> &presented) {
        // The search goes through the chain that evaluation yields, not through what the server
        // presented. An empty chain holds no pin and ends in Cancel.
        const auto chain = evaluateTrust(presented, host);
        const bool holds = std::ranges::any_of(chain, [&](const auto &link) { return publicKeyPin(link) == pin; });
        return holds ? TrustAnswer::Use : TrustAnswer::Cancel;
    };
}

} // namespace

TEST_F(SessionTest, SendsWhatItIsGivenAndTakesEveryStatusForAnAnswer)
{
    server.answer = [](const Request &request) {
        TestAnswer answer{.status = 503, .body = request.body.value_or("")};
        answer.headers.add("X-Some", "one");
        answer.headers.add("x-some", "two");
        return answer;
    };
    // The escaped slash, the dots, the plus and the brackets must all arrive as written, since
    // normalizing the URL would ask for something else.
    Request request{
        .method = "DELETE", .url = server.url("/a%2Fb/../c?x=%20+&y=[1]"), .body = QByteArray(200'000, 'x')};
    request.headers.add("X-Empty", "");
    request.headers.add("Accept", "text/html");
    const auto response = await(session.send(request));
    EXPECT_EQ(response.status, 503);
    EXPECT_EQ(response.body, request.body);
    // Two fields whose names differ in case alone are one header, joined in the order of their
    // arrival.
    EXPECT_EQ(response.headers.value("X-SOME"), "one, two");

    const auto received = server.requests.value(0);
    EXPECT_EQ(received.method, "DELETE");
    EXPECT_EQ(received.url, "/a%2Fb/../c?x=%20+&y=[1]");
    // A header that is given as empty is still sent, whereas Content-Type, which nobody set, must
    // be null and not merely empty.
    EXPECT_EQ(received.headers.value("X-Empty"), "");
    EXPECT_EQ(received.headers.value("Accept"), "text/html");
    EXPECT_TRUE(received.headers.value("Content-Type").isNull());
    // A line break in a value would start a header of its own, so it is refused when it is set,
    // before there is any sending.
    EXPECT_THROW(request.headers.set("X-Name", "a\r\nX-Smuggled: b"), URLError);
}

TEST_F(SessionTest, KeepsConnectionsAndOpensFewAtOnce)
{
    QList<Task<Response>> requests;
    for (int i = 0; i < 40; ++i)
        requests << session.send({.url = server.url("/")});
    EXPECT_EQ(await(all(requests)).size(), 40);
    // All 40 requests are under way together, yet they share at most six connections.
    EXPECT_LE(server.connections, 6);

    // What was connected before leads nowhere when a tunnel has come up, or the computer has slept.
    const int before = server.connections;
    world.network.sources = {QHostAddress("10.8.0.2")};
    // Lets the session notice the new source address before the next request picks a connection.
    settle();
    await(session.send({.url = server.url("/")}));
    await(session.send({.url = server.url("/")}));
    world.clock.sleep(3600s);
    await(session.send({.url = server.url("/")}));
    // The change of address costs one new connection, which the second request uses again, and the
    // sleep costs another: two in all.
    EXPECT_EQ(server.connections, before + 2);
}

TEST_F(SessionTest, TellsWhatWentWrong)
{
    server.answer = [](const Request &request) {
        // The body has 12 bytes and the connection ends after 5, so the answer began but never
        // became whole.
        if (request.url == "/cut")
            return TestAnswer{.body = "a whole body", .cutAfter = 5};
        return TestAnswer{.raw = request.url == "/nothing" ? "" : "no HTTP at all\r\n\r\n"};
    };
    EXPECT_EQ(errorOf("/cut").code, URLError::NetworkConnectionLost);
    EXPECT_EQ(errorOf("/nothing").code, URLError::NetworkConnectionLost);
    EXPECT_EQ(errorOf("/garbage").code, URLError::BadServerResponse);
    EXPECT_EQ(errorOf(session.send({.url = "https://nowhere.test/"})).code, URLError::CannotFindHost);
    EXPECT_EQ(errorOf(session.send({.url = "https://localhost:1/"})).code, URLError::CannotConnectToHost);
    // Without a network path the same URL that gave CannotFindHost a moment ago has to report the
    // missing connection instead.
    world.network.path = {};
    EXPECT_EQ(errorOf(session.send({.url = "https://nowhere.test/"})).code, URLError::NotConnectedToInternet);
}

TEST_F(SessionTest, NeverSendsAPostOrADeleteTwice)
{
    // The server takes the request on a kept connection and dies.
    server.answer = [](const Request &request) {
        return request.method == "GET" ? TestAnswer() : TestAnswer{.raw = ""};
    };
    const auto url = server.url("/");
    for (const auto &request :
         {Request{.method = "POST", .url = url, .body = "{}"}, {.method = "DELETE", .url = url}}) {
        // The GET leaves a kept connection behind, on which the request under test can go out.
        // Clearing the record then makes the count below that of this request alone.
        await(session.send({.url = url}));
        server.requests.clear();
        EXPECT_EQ(errorOf(session.send(request)).code, URLError::NetworkConnectionLost);
        EXPECT_EQ(server.requests.size(), 1);
    }
}

TEST_F(SessionTest, APostTakesNoConnectionThatTheServerMayHaveClosedMeanwhile)
{
    server.answer = [](const Request &) { return TestAnswer{.raw = "HTTP/1.1 200 OK\r\nContent-Length: 0\r\n\r\n"}; };
    // Leaves a connection behind that the POST could be tempted to take.
    await(session.send({.url = server.url("/")}));
    // libcurl counts whole seconds by a clock of its own.
    waitUntil([pause = QDeadlineTimer(2000)] { return pause.hasExpired(); });
    EXPECT_EQ(await(session.send({.method = "POST", .url = server.url("/")})).status, 200);
}

TEST_F(SessionTest, ARequestSurvivesTheReloadOfAnHTTP2Server)
{
    TestServer modern(authority.issue({"localhost"}), {.http2 = true});
    const auto farewell = QByteArray::fromHex("0000080700000000000000000000000000");
    // The server ends once with these bytes and once without a word. Both must have the same
    // outcome.
    for (const auto &end : {farewell, QByteArray()}) {
        // Counts the requests that are still to be cut off. With 1, the first attempt of the PUT
        // fails and the second is echoed; with 1000, no attempt gets through.
        int reloads = 1;
        modern.answer = [&](const Request &request) {
            return reloads-- > 0 ? TestAnswer{.raw = end} : TestAnswer{.body = request.body.value_or("")};
        };
        const auto send = [&](const QString &method) {
            return session.send({.method = method, .url = modern.url("/"), .body = "echo"});
        };
        EXPECT_EQ(await(send("PUT")).body, "echo");
        // POST comes last on purpose: the record is cleared before each method, so the count after
        // the loop is that of the POST.
        for (const auto *method : {"PUT", "POST"}) {
            reloads = 1000;
            modern.requests.clear();
            EXPECT_EQ(errorOf(send(method)).code, URLError::NetworkConnectionLost) << method;
        }
        EXPECT_EQ(modern.requests.size(), 1) << "a POST is never sent again";
    }
}

TEST_F(SessionTest, AReloadThatEndsAllKeptConnectionsCostsNoRequest)
{
    TestServer modern(authority.issue({"localhost"}), {.http2 = true});
    // Both are started before either is awaited, so that they overlap.
    const auto one = start(session.send({.url = modern.url("/")})), two = start(session.send({.url = modern.url("/")}));
    await(one), await(two);
    // The count of connections so far is captured by value. Requests on one of those are cut off,
    // and an answer comes first on a connection opened later, so the session must get past the
    // kept ones by itself.
    modern.answer = [&, kept = modern.connections](const Request &) {
        return modern.connections > kept ? TestAnswer() : TestAnswer{.raw = QByteArray()};
    };
    EXPECT_EQ(await(session.send({.url = modern.url("/")})).status, 200);
}

TEST_F(SessionTest, LeavesAConnectionThatFellSilent)
{
    TestServer modern(authority.issue({"localhost"}), {.http2 = true});
    modern.answer = [](const Request &request) {
        TestAnswer answer{.body = request.body.value_or(""), .silent = request.url == "/silent"};
        answer.headers.set("X-Some", "one");
        return answer;
    };
    const Request echo{.method = "POST", .url = modern.url("/"), .body = "echo"};
    EXPECT_EQ(await(session.send(echo)).headers.value("X-Some"), "one");
    for (const auto end : {URLError::TimedOut, URLError::Cancelled}) {
        const int connections = modern.connections;
        const auto silent = start(session.send({.url = modern.url("/silent")}));
        // The request has to be with the server before it is ended, or it would not be the
        // connection that fell silent. The echo before it ensures that the list has a last entry.
        waitUntil([&] { return modern.requests.last().url == "/silent"; });
        end == URLError::TimedOut ? world.advance(60s) : silent.cancel();
        EXPECT_EQ(errorOf(silent).code, end);
        EXPECT_EQ(await(session.send(echo)).body, "echo");
        // One new connection, not two: the silent request went out on the kept one, and the echo
        // after it had to leave that one.
        EXPECT_EQ(modern.connections, connections + 1);
    }
}

TEST_F(SessionTest, TriesTheNextAddressWhenOneIsSilent)
{
    // A socket whose queue is full answers no further attempt.
    QTcpServer full;
    // The same port on another loopback address, as a URL carries one port for all addresses of
    // its name.
    ASSERT_TRUE(full.listen(QHostAddress("127.0.0.2"), server.port()));
    // Connections that Qt accepted would leave the queue and make room again.
    full.pauseAccepting();
    listen(int(full.socketDescriptor()), 0);
    // Takes up the place that is left in the queue, so that the session's attempt gets no answer.
    QTcpSocket filler;
    filler.connectToHost(full.serverAddress(), full.serverPort());
    ASSERT_TRUE(filler.waitForConnected());

    // Put in front, so that the silent address is tried first and the working one has to be
    // reached within the 7 seconds.
    world.network.names["api.test"].prepend(full.serverAddress());
    EXPECT_EQ(await(session.send({.url = server.url("/", "api.test"), .timeLimit = 7s})).status, 200);
}

TEST_F(SessionTest, ARequestIsLostWithTheAddressItLeftFrom)
{
    server.answer = [](const Request &) { return TestAnswer{.silent = true}; };
    world.network.sources = {QHostAddress::LocalHost, QHostAddress("2001:db8::1")};
    const auto request = start(session.send({.url = server.url("/")}));
    waitUntil([&] { return server.requests.size() == 1; });
    // Only the IPv6 address changes here. The request left from the loopback address, which is
    // still there, so it must go on.
    world.network.sources = {QHostAddress::LocalHost, QHostAddress("2001:db8::2")};
    settle();
    EXPECT_FALSE(request.isDone());
    // Now the loopback address is gone too, and the request with it.
    world.network.sources = {QHostAddress("10.8.0.2")};
    EXPECT_EQ(errorOf(request).code, URLError::NetworkConnectionLost);
}

TEST_F(SessionTest, LimitsWhatAReplyMayBring)
{
    Session limited({.largestReply = 1000});
    const auto send = [&](const QByteArray &rest) {
        server.answer = [=](const Request &) { return TestAnswer{.raw = "HTTP/1.1 200 OK\r\n" + rest}; };
        return limited.send({.url = server.url("/")});
    };
    // qCompress puts four bytes of length before the zlib stream; they are cut off, since HTTP's
    // deflate is the stream alone.
    const auto packed = [](int size) {
        return "Content-Encoding: deflate\r\n\r\n" + qCompress(QByteArray(size, 'x')).sliced(4);
    };
    const QByteArray chunked = "Transfer-Encoding: chunked\r\n\r\n0\r\n";
    // 70,000 fields of four bytes make 280,000 bytes without any body. They are tried as headers,
    // and after the last chunk as trailers.
    const auto fields = QByteArray("A:\r\n").repeated(70'000) + "\r\n";
    // The limit counts what is unpacked: 1000 bytes pass and 1001 don't, although both are far
    // smaller on the wire.
    EXPECT_EQ(await(send(packed(1000))).body.size(), 1000);
    for (const QByteArray &rest : QByteArrayList{packed(1001), fields, chunked + fields})
        EXPECT_EQ(errorOf(send(rest)).code, URLError::BadServerResponse) << rest.left(30).constData();

    // A line that begins with a space continues the header above it. A field after the last chunk
    // is not taken among the headers.
    const auto headers = await(send("A: one\r\n two\r\n" + chunked + "B: trailer\r\n\r\n")).headers;
    EXPECT_EQ(headers.value("A"), "one two");
    EXPECT_TRUE(headers.value("B").isNull());
}

TEST_F(SessionTest, LimitsSilenceAndTheWhole)
{
    Session limited({.idleLimit = 30s, .totalLimit = 60s});
    // The path gives the delay in seconds, so "/29" is answered after 29.
    server.answer = [](const Request &request) { return TestAnswer{.delay = Seconds(request.url.mid(1).toDouble())}; };
    const auto send = [&](const QString &path) {
        const auto request = start(limited.send({.url = server.url(path)}));
        // The server must have the request before the clock moves, or its delay would start too
        // late.
        waitUntil([&, count = server.requests.size()] { return server.requests.size() > count; });
        return request;
    };
    const auto slow = send("/29");
    const auto silent = send("/31");
    world.advance(29s);
    EXPECT_EQ(await(slow).status, 200);
    // At 30 seconds the idle limit strikes, one second before the answer to "/31" and well before
    // the total of 60.
    world.advance(1s);
    EXPECT_EQ(errorOf(silent).code, URLError::TimedOut);
}

TEST_F(SessionTest, EndsAtOnceWhenCancelled)
{
    server.answer = [](const Request &) { return TestAnswer{.silent = true}; };
    const auto one = start(session.send({.url = server.url("/")}));
    const auto two = start(session.send({.url = server.url("/")}));
    waitUntil([&] { return server.requests.size() == 2; });
    one.cancel();
    settle();
    EXPECT_EQ(errorOf(one).code, URLError::Cancelled);
    // Cancelling one request must leave the other alone, even if they go to the same server.
    EXPECT_FALSE(two.isDone());
    session.invalidateAndCancel();
    settle();
    EXPECT_EQ(errorOf(two).code, URLError::Cancelled);
    // A session that was invalidated also refuses what is sent afterwards.
    EXPECT_EQ(errorOf("/").code, URLError::Cancelled);
}

TEST_F(SessionTest, TestsPinsBeforeAByteGoesOut)
{
    const TestAuthority other;
    const auto url = server.url("/");
    // The pin is that of the authority, not of the server's own certificate: any link of the chain
    // may hold it.
    EXPECT_EQ(await(Session({.trust = pinned(authority.certificate())}).send({.url = url})).status, 200);
    // From here on every request must be refused, so the record has to be empty at the end.
    server.requests.clear();

    Session refusing({.trust = pinned(other.certificate())});
    const auto refused = errorOf(refusing.send({.method = "POST", .url = url, .body = "secret"}));
    EXPECT_EQ(refused.code, URLError::Cancelled);
    // Cancelled is also what a caller's own cancelling gives; trustFailure tells the two apart.
    EXPECT_TRUE(refused.trustFailure);

    // A certificate that the server merely sends along proves nothing.
    auto identity = other.issue({"localhost"});
    // The pinned certificate is now among those presented, but it didn't issue the server's, so it
    // has no part in the validated chain.
    identity.chain << authority.certificate();
    TestServer stray(identity);
    EXPECT_EQ(errorOf(Session({.trust = pinned(authority.certificate())}).send({.url = stray.url("/")})).code,
              URLError::Cancelled);

    EXPECT_TRUE(errorOf(session.send({.url = stray.url("/")})).trustFailure);
    EXPECT_EQ(errorOf(session.send({.url = server.url("/", "127.0.0.1")})).code, URLError::ServerCertificateUntrusted);
    EXPECT_TRUE(stray.requests.isEmpty() && server.requests.isEmpty());
}

TEST_F(SessionTest, AsksTheDelegateOncePerConnection)
{
    // Declared before the session, whose delegate keeps a reference to it.
    QStringList asked;
    Session asking({.trust = [&](const QString &host, const auto &) {
        asked << host;
        return TrustAnswer::Default;
    }});
    for (const auto *host : {"api.test", "api.test", "other.test"})
        await(asking.send({.url = server.url("/", host)}));
    // The second request to api.test takes the kept connection and asks nothing. other.test leads
    // to the same server, but needs a connection and a question of its own.
    EXPECT_EQ(asked, QStringList({"api.test", "other.test"}));
}

TEST_F(SessionTest, KeepsTheTwinAtTLS12)
{
    TestServer modern(authority.issue({"localhost"}), {.protocol = QSsl::TlsV1_3});
    EXPECT_EQ(await(session.send({.url = modern.url("/")})).status, 200);
    const auto refused = errorOf(session.twin().send({.url = modern.url("/")}));
    // The server speaks TLS 1.3 and the twin stops at 1.2, so the handshake fails before trust
    // comes into it.
    EXPECT_EQ(refused.code, URLError::SecureConnectionFailed);
    EXPECT_FALSE(refused.trustFailure);
    EXPECT_EQ(await(session.twin().send({.url = server.url("/")})).status, 200);
}

TEST_F(SessionTest, FollowsRedirectsWithoutTheLoginToken)
{
    server.answer = [this](const Request &request) {
        TestAnswer answer;
        if (request.url == "/away" || request.url == "/home") {
            // /away leads to another host with 307, which keeps the method; /home stays on its
            // host with 302, after which a POST becomes a GET. The relative "end" resolves to
            // "/end".
            answer.status = request.url == "/away" ? 307 : 302;
            answer.headers.set("Location", request.url == "/away" ? server.url("/end?a=%2F", "other.test") : "end");
        }
        return answer;
    };
    Request request{.method = "POST", .url = server.url("/away", "api.test"), .body = "{}"};
    request.headers.set("Authorization", "Bearer secret");
    request.headers.set("X-Device-Id", "secret");
    request.headers.set("Accept", "application/json");
    EXPECT_EQ(await(session.send(request)).url, server.url("/end?a=%2F", "other.test"));
    const auto away = server.requests.last();
    EXPECT_EQ(away.method, "POST");
    // The method survives the change of host, but the body isn't handed to the new one, nor are
    // the token and the device's id.
    EXPECT_EQ(away.body, "");
    EXPECT_EQ(away.headers.value("Accept"), "application/json");
    EXPECT_TRUE(away.headers.value("Authorization").isNull());
    EXPECT_TRUE(away.headers.value("X-Device-Id").isNull());

    request.url = server.url("/home", "api.test");
    await(session.send(request));
    const auto home = server.requests.last();
    EXPECT_EQ(home.url, "/end");
    EXPECT_EQ(home.method, "GET");
    EXPECT_EQ(home.headers.value("Authorization"), "Bearer secret");

    server.answer = [](const Request &) {
        TestAnswer answer{.status = 302};
        answer.headers.set("Location", "/again");
        return answer;
    };
    // A redirect to itself would go on for ever, so the session has to give up at some point.
    EXPECT_EQ(errorOf("/again").code, URLError::Other);
}

TEST_F(SessionTest, DialsAGivenAddressUnderTheURLsName)
{
    const auto url = server.url("/", "api.test");
    EXPECT_EQ(await(session.send({.url = url})).status, 200);
    // With the table empty the name can't be looked up any more, so the next request gets through
    // by the given address alone.
    world.network.names.clear();
    TestServer second(authority.issue({"api.test"}), {.address = "127.0.0.2", .port = server.port()});
    // A connection to the first server is still kept under the same name and port. It must not be
    // used, since it leads to another address.
    EXPECT_EQ(await(session.send({.url = url, .address = "127.0.0.2"})).status, 200);
    EXPECT_EQ(second.requests.value(0).headers.value("Host"), "api.test:" + QString::number(server.port()));

    TestServer literal(authority.issue({"::1"}));
    // The literal address goes through the table as well, without its brackets, so the test works
    // on a machine without IPv6.
    world.network.names["::1"] = {QHostAddress::LocalHost};
    EXPECT_EQ(await(session.send({.url = literal.url("/", "[::1]")})).status, 200);
}

TEST_F(SessionTest, KeepsToTheInterfaceOutsideTheTunnel)
{
    // The test needs an IPv4 address besides loopback; a machine without one skips it.
    const auto all = QNetworkInterface::allAddresses();
    const auto own = std::ranges::find_if(all, [](const QHostAddress &address) {
        return address.protocol() == QAbstractSocket::IPv4Protocol && !address.isLoopback();
    });
    if (own == all.end())
        GTEST_SKIP() << "this machine has no address of its own";
    TestServer remote(authority.issue({"api.test"}), {.address = own->toString()});
    world.network.names["api.test"] = {*own};
    const Request request{.url = remote.url("/", "api.test")};

    // Nothing but an interface that doesn't exist shows on one machine that it is taken.
    Session outside({.route = Route::OutsideTunnel});
    world.network.path = {.status = NetworkPath::Status::Satisfied, .interfaces = {{"none0"}}};
    // The server can be reached, so a failure here shows that the session really bound itself to
    // "none0".
    EXPECT_EQ(errorOf(outside.send(request)).code, URLError::CannotConnectToHost);
    world.network.path = {};
    EXPECT_EQ(errorOf(outside.send(request)).code, URLError::NotConnectedToInternet);
    // The path is still empty, and the ordinary session gets through regardless: it doesn't depend
    // on an interface from the path.
    EXPECT_EQ(await(session.send(request)).status, 200);
}
