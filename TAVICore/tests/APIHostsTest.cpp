/*
 * Runs the choice between API hosts against two local TLS servers and the test clock. A request
 * goes to the last endpoint that answered, or hosts are tried in turn with a delay between them,
 * and what is learned decides the next request. Certificates must lead to a trusted root and also
 * hold a pinned key, so a forged server needs only another intermediate. The shared APIHosts
 * reports each attempt and each race to lists in the fixture, which the tests compare with the
 * requests the servers received.
 */
#include "TAVICore/hosts/APIHosts.h"
#include "Platform/process/DeployedSettings.h"
#include "Platform/testing/RecordedLog.h"
#include "Platform/testing/TestServer.h"
#include "Platform/testing/TestWorld.h"
#include "Platform/trust/Trust.h"
#include "Platform/trust/TrustRoots.h"
#include "TAVICore/hosts/CertificatePinningDelegate.h"
#include "TAVICore/hosts/DirectIPHTTPClient.h"
#include "TAVICore/hosts/SignedAPIHosts.h"
#include "TAVICore/testing/DocumentSigner.h"

#include <gtest/gtest.h>

namespace {

/// A service with two hosts, each a server of its own; the main one is the first choice.
class APIHostsTest : public testing::Test {
protected:
    APIHostsTest()
    {
        TrustRoots::shared().add(root.certificate());
        auto &settings = Program::shared().settings;
        // The servers are members and already listen when this body runs, so the port in the
        // address is known.
        settings["APIBaseURL"] = url("main.example");
        settings["APIFallbackHosts"] = "other.example";
        // The pin is the key of the intermediate, so any certificate it issues passes. One from
        // another intermediate of the same root is trusted but not pinned.
        settings["APIKeyPins"] = QJsonArray{QString::fromLatin1(publicKeyPin(service.certificate()))};
        world.network.names["main.example"] = {QHostAddress("127.0.0.1")};
        world.network.names["other.example"] = {QHostAddress("127.0.0.2")};
        hosts.onResult = [this](const auto &endpoint, const QString &outcome, const QString &tls) {
            results << endpoint.host + '@' + endpoint.ip + ' ' + outcome + ' ' + tls;
        };
        hosts.onRace = [this](const auto &report) { races << report; };
    }

    /// All servers listen on one port, each at an address of its own.
    std::unique_ptr<TestServer> serve(const QString &host, const QString &address, const TestAuthority &authority)
    {
        // The first server is given port 0 and the system picks a free one. It is stored and used
        // for the second server, which can share it by having another address.
        const TestServerOptions options{.address = address, .port = port};
        auto server = std::make_unique<TestServer>(authority.issue({host}), options);
        port = server->port();
        return server;
    }
    QString url(const QString &host) const { return QString("https://%1:%2/api/x").arg(host).arg(port); }
    auto send(const QString &method)
    {
        return start(hosts.data({.method = method, .url = url("main.example"), .body = "once"}, &session));
    }
    static URLError::Code errorOf(const Task<Response> &request)
    {
        // The wait comes first, since a request that isn't done has no result to read. The result
        // then throws the error whose code is returned.
        EXPECT_TRUE(waitUntil([&] { return request.isDone(); }));
        try {
            request.result();
        } catch (const URLError &error) {
            return error.code;
        }
        ADD_FAILURE() << "the request was answered";
        return URLError::Other;
    }

    static TestAnswer silence(const Request &) { return {.silent = true}; }

    TestWorld world;
    DocumentSigner signer;
    TestAuthority root;
    TestAuthority service = root.intermediate("Service");
    // The port and the authorities must be declared before the servers, whose initialisers use
    // them.
    quint16 port = 0;
    std::unique_ptr<TestServer> main = serve("main.example", "127.0.0.1", service);
    std::unique_ptr<TestServer> other = serve("other.example", "127.0.0.2", service);
    APIHosts &hosts = APIHosts::shared();
    Session session{{.trust = CertificatePinningDelegate()}};
    QStringList results;
    QList<APIHosts::RaceReport> races;
};

// An endpoint without an address is reached by its name, and reports show nothing after the "@".
const APIHosts::Endpoint mainHost{"main.example"};
const APIHosts::Endpoint otherHost{"other.example"};

} // namespace

TEST_F(APIHostsTest, AnyAnswerMakesItsEndpointTheFirstChoice)
{
    main->answer = [](const Request &) { return TestAnswer{.status = 500}; };
    // Even a 500 proves that the host can be reached, so it becomes the winner.
    EXPECT_EQ(await(send("GET")).status, 500);
    EXPECT_EQ(hosts.currentWinner(), mainHost);
    EXPECT_EQ(results, QStringList("main.example@ ok 1.3"));

    hosts.setWinner(otherHost);
    EXPECT_EQ(await(send("POST")).url, url("other.example"));
    EXPECT_EQ(hosts.currentOrder(), QStringList({"other.example", "main.example"}));
    // One request each: with a known winner, the POST goes straight there without a search.
    EXPECT_EQ(main->requests.size() + other->requests.size(), 2);
    // A winner is forgotten after 1800 seconds, sleep included, and the order returns to the
    // configured one.
    world.clock.sleep(1800s);
    EXPECT_EQ(hosts.currentWinner(), std::nullopt);
    EXPECT_EQ(hosts.currentOrder(), QStringList({"main.example", "other.example"}));
}

TEST_F(APIHostsTest, ASilentFirstHostCostsNoMoreThanTheHedge)
{
    main->answer = silence;
    const auto begin = world.clock.uptime();
    const auto request = send("GET");
    EXPECT_TRUE(waitUntil([&] { return main->requests.size() == 1; }));
    // The second host gets its turn after 3 seconds. At 2.9 s it must not have been connected to
    // at all.
    world.advance(2.9s);
    EXPECT_EQ(other->connections, 0);
    world.advance(0.1s);
    EXPECT_EQ(await(request).status, 200);
    EXPECT_NEAR((world.clock.uptime() - begin).count(), 3, 0.001);
    EXPECT_EQ(hosts.currentWinner(), otherHost);
    // The silent attempt was overtaken, not failed, so it isn't reported.
    EXPECT_EQ(results, QStringList("other.example@ ok 1.2"));
}

TEST_F(APIHostsTest, AnEarlyFailureLeavesTheHedgeItsTime)
{
    main.reset();
    const auto request = send("GET");
    EXPECT_TRUE(waitUntil([&] { return !results.isEmpty(); }));
    EXPECT_EQ(results, QStringList("main.example@ connect 1.3"));
    world.advance(2.9s);
    // The refused connection fails at once, but the second host isn't tried any earlier. The
    // request still waits out the full 3 seconds.
    EXPECT_FALSE(request.isDone());
    world.advance(0.1s);
    EXPECT_EQ(await(request).status, 200);

    other.reset();
    hosts.setWinner(mainHost);
    const auto lost = send("GET");
    settle();
    world.advance(3s);
    EXPECT_EQ(errorOf(lost), URLError::CannotConnectToHost);
    // When both hosts fail, the winner set above is dropped too.
    EXPECT_EQ(hosts.currentWinner(), std::nullopt);
    ASSERT_EQ(races.size(), 2);
    EXPECT_EQ(races[0].winner, otherHost);
    EXPECT_EQ(races[1].winner, std::nullopt);
    // The race that nobody won still reports both attempts, and a failure by name is written with
    // "none" in place of an address.
    EXPECT_EQ(races[1].tried, 2);
    EXPECT_EQ(races[1].shortHello, 1);
    EXPECT_EQ(races[1].fails.size(), 2);
    EXPECT_TRUE(races[1].fails.contains("other.example@none:connect"));
}

TEST_F(APIHostsTest, ASlowAnswerIsAwaitedWhenNoOtherHostLives)
{
    other.reset();
    // HEAD is answered at once and other methods after 20 seconds, so the host can prove that it
    // lives while the real answer is pending.
    main->answer = [](const Request &request) { return TestAnswer{.delay = request.method == "HEAD" ? 0s : 20s}; };
    const auto request = send("GET");
    EXPECT_TRUE(waitUntil([&] { return main->requests.size() == 1; }));
    world.advance(3s);
    EXPECT_TRUE(waitUntil([&] { return races.size() == 1; }));
    settle();
    EXPECT_FALSE(request.isDone());
    world.advance(17s);
    EXPECT_EQ(await(request).status, 200);
    // The two requests are the GET and one HEAD. The GET wasn't sent again, and its answer came
    // after 3 + 17 seconds.
    EXPECT_EQ(main->requests.size(), 2);
}

TEST_F(APIHostsTest, APostIsSentAgainOnlyWhenItReachedNobody)
{
    // Without a known endpoint one is searched for first.
    main->answer = [](const Request &request) { return TestAnswer{.silent = request.method == "HEAD"}; };
    EXPECT_EQ(await(send("POST")).url, url("other.example"));

    other->answer = [](const Request &) { return TestAnswer{.body = "cut", .cutAfter = 1}; };
    // The reply broke off after one byte, so the POST had arrived and may have taken effect. It
    // isn't repeated elsewhere, and main still has just the HEAD of the search.
    EXPECT_EQ(errorOf(send("POST")), URLError::NetworkConnectionLost);
    EXPECT_EQ(main->requests.size(), 1);
    EXPECT_EQ(hosts.currentWinner(), std::nullopt);

    // Not reached: the other endpoint gets it.
    other.reset();
    main->answer = [](const Request &) { return TestAnswer(); };
    hosts.setWinner(otherHost);
    EXPECT_EQ(await(send("POST")).url, url("main.example"));
    EXPECT_EQ(main->requests.last().body, "once");

    // Nobody lives, and nothing is sent.
    main.reset();
    // The winner must lapse first, or the POST would go straight to it without a search.
    world.advance(1800s);
    EXPECT_EQ(errorOf(send("POST")), URLError::TimedOut);
}

TEST_F(APIHostsTest, ADeletionIsNotHedgedAndItsFailureBlocksNoOtherRequest)
{
    other.reset();
    main->answer = [](const Request &request) { return TestAnswer{.silent = request.method == "DELETE"}; };
    hosts.setWinner(mainHost);
    const auto deletion = send("DELETE");
    EXPECT_TRUE(waitUntil([&] { return main->requests.size() == 1; }));
    // With a known endpoint the deletion waits its full 60 seconds. No race begins and no second
    // copy is sent, as main's single request shows.
    world.advance(60s);
    EXPECT_EQ(errorOf(deletion), URLError::TimedOut);
    EXPECT_TRUE(races.isEmpty());
    EXPECT_EQ(main->requests.size(), 1);

    // After the failure the endpoint is searched for again. Main answers the HEAD and gets the
    // POST, while the other host is reported as refused.
    EXPECT_EQ(await(send("POST")).status, 200);
    EXPECT_EQ(races.value(0).fails, QStringList("other.example@none:connect"));
}

TEST_F(APIHostsTest, AnInternationalNameIsPinnedToo)
{
    const QString name = "xn--e1afmkfd.xn--p1ai";
    Program::shared().settings["APIFallbackHosts"] = "Пример.рф";
    world.network.names[name] = {QHostAddress("127.0.0.3")};
    const auto forged = serve(name, "127.0.0.3", root.intermediate("Forger"));
    // The certificate fits the name and the root is trusted, so it is the missing pin that cancels
    // the request.
    EXPECT_EQ(errorOf(start(session.send({.url = url(name)}))), URLError::Cancelled);
    // The name from the settings is listed in its ASCII form, the same form under which addresses
    // are looked up and certificates are issued.
    EXPECT_EQ(hosts.all(), QStringList({"main.example", name}));
}

TEST_F(APIHostsTest, AForgedHostIsSentNothing)
{
    // Its certificate is good, but the keys in its chain aren't the service's.
    other.reset();
    const auto forged = serve("other.example", "127.0.0.2", root.intermediate("Forger"));
    main->answer = silence;
    hosts.setWinner(otherHost);
    EXPECT_EQ(errorOf(send("POST")), URLError::Cancelled);
    const auto get = send("GET");
    EXPECT_TRUE(waitUntil([&] { return results.size() > 0; }));
    world.advance(3s);
    EXPECT_TRUE(waitUntil([&] { return main->requests.size() > 0; }));
    // Main stays silent, so the GET lasts until the race's ceiling. It then ends with the pin
    // failure, not with a timeout.
    world.advance(APIHosts::raceCeiling);
    EXPECT_EQ(errorOf(get), URLError::Cancelled);
    // This sends main's name to the forged server's address. The certificate there is issued for
    // the other host, and the connection fails as a TLS error.
    hosts.setWinner({"main.example", "127.0.0.2"});
    const auto direct = send("POST");
    EXPECT_TRUE(waitUntil([&] { return results.size() == 2; }));
    world.advance(APIHosts::raceCeiling);
    EXPECT_EQ(errorOf(direct), URLError::SecureConnectionFailed);
    // The connections were refused during the handshake, so neither a header nor a body got
    // through.
    EXPECT_EQ(forged->requests.size(), 0);
    EXPECT_EQ(results, QStringList({"other.example@ pin 1.2", "main.example@127.0.0.2 tls 1.3"}));
}

TEST_F(APIHostsTest, TheSignedListAddsPinsAndAddresses)
{
    const auto leafPin = QString::fromLatin1(publicKeyPin(root.certificate()));
    int version = 0;
    const auto offer = [&](const QJsonArray &entries) {
        return SignedAPIHosts::shared().offer(signer.envelope({{"purpose", "tavi-api-hosts"},
                                                               {"v", ++version},
                                                               {"expires", TestClock::start + 1e6},
                                                               {"hosts", entries}}),
                                              "api");
    };
    // Hosts that are neither built in nor pinned are none of ours.
    ASSERT_EQ(offer({QJsonObject{{"host", "new.example"}, {"spki", QJsonArray{leafPin}}},
                     QJsonObject{{"host", "loose.example"}}, QJsonObject{{"host", "other.example"}}}),
              std::nullopt);
    // new.example comes in with a pin of its own and other.example is built in, but loose.example
    // is neither and is left out. Hosts of the signed list come before the remaining built-in one.
    EXPECT_EQ(hosts.all(), QStringList({"new.example", "other.example", "main.example"}));

    // Names don't resolve, an address leads on.
    world.network.names = {{"8.8.8.8", {QHostAddress("127.0.0.1")}}};
    ASSERT_EQ(offer({QJsonObject{{"host", "main.example"}, {"ips", QJsonArray{"8.8.8.8"}}}}), std::nullopt);
    const APIHosts::Endpoint direct{"main.example", "8.8.8.8"};
    EXPECT_EQ(await(hosts.findLive()), direct);
    EXPECT_EQ(await(send("POST")).status, 200);
    EXPECT_EQ(hosts.currentWinner(), direct);

    // A pin for this very host that its certificate lacks.
    ASSERT_EQ(offer({QJsonObject{{"host", "main.example"}, {"spki", QJsonArray{leafPin}}}}), std::nullopt);
    // The certificate still holds the key from the settings, yet it is refused: pins listed for a
    // host take the place of the built-in ones. A new client has no connection left from before.
    DirectIPHTTPClient fresh;
    EXPECT_EQ(errorOf(start(fresh.perform({.url = url("main.example")}, "127.0.0.1", 5s))),
              URLError::SecureConnectionFailed);
}

TEST_F(APIHostsTest, AHostThatRedirectsIsAliveWhereverThatLeads)
{
    main->answer = other->answer = [](const Request &request) {
        TestAnswer answer{request.method == "POST" ? 200 : 302};
        answer.headers.set("Location", "https://nowhere.example/");
        return answer;
    };
    // The redirect is handed back as it came. Following it to a host that doesn't exist would make
    // a living server look dead.
    EXPECT_EQ(await(DirectIPHTTPClient::shared().perform({.url = url("main.example")}, "127.0.0.1", 5s)).status, 302);
    // The search before the POST gets a 302 too, which is enough to choose the host.
    EXPECT_EQ(await(send("POST")).status, 200);
}

TEST(MissingPinsTest, EveryServerIsRefusedAndTheLogSaysWhyOnce)
{
    const TestWorld world;
    const RecordedLog log;
    for (int request = 0; request < 2; ++request)
        EXPECT_FALSE(CertificatePinningDelegate::matchesPin({TestAuthority().certificate()}, "main.example"));
    // Two refusals leave one line, which names both the missing setting and the file it belongs
    // in.
    EXPECT_EQ(log.lines().filter("APIKeyPins").filter(DeployedSettings::path()).size(), 1);
}

TEST(UntrustedCertificateTest, IsNamedWithItsHost)
{
    const TestWorld world;
    Program::shared().settings["APIBaseURL"] = "https://main.example/api";
    const RecordedLog log;
    // This authority was never added to the trusted roots, so the chain is refused although its
    // name fits.
    const auto presented = TestAuthority().issue({"main.example"}).chain;
    EXPECT_EQ(CertificatePinningDelegate()("main.example", presented), TrustAnswer::Cancel);
    EXPECT_EQ(log.lines().filter("doesn't trust the certificate of main.example").size(), 1);
}

TEST_F(APIHostsTest, CancellingEndsEveryAttemptUnreported)
{
    main->answer = other->answer = silence;
    const auto get = send("GET");
    // With a winner set, the POST goes straight to main instead of searching first. Both requests
    // are then waiting there when they are cancelled.
    hosts.setWinner(mainHost);
    const auto post = send("POST");
    EXPECT_TRUE(waitUntil([&] { return main->requests.size() == 2; }));
    get.cancel();
    post.cancel();
    settle();
    ASSERT_TRUE(get.isDone() && post.isDone());
    EXPECT_EQ(errorOf(get), URLError::Cancelled);
    EXPECT_EQ(errorOf(post), URLError::Cancelled);
    EXPECT_EQ(results, QStringList());
    // A cancelled request says nothing about its host, so no result is reported and the winner
    // stays.
    EXPECT_EQ(hosts.currentWinner(), mainHost);
}
