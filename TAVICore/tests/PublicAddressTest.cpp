/*
 * Checks how the client learns the public address and place of a person's device, and when it must
 * refuse what it is told. The fixture's server plays the backend, the echo services and the geo
 * providers, told apart by request path, with replies scripted in a map. The detector's stored
 * address seeds the geo cache, so several tests write the stored keys first and then ask the
 * cache. Clock and tunnel flag are moved by hand, and settle() precedes checks on work that
 * finishes later.
 */
#include "Platform/defaults/Defaults.h"
#include "Platform/testing/RecordedLog.h"
#include "Platform/texts/Format.h"
#include "Platform/values/Messages.h"
#include "TAVICore/network/ClientPublicIP.h"
#include "TAVICore/network/PublicIPGeoCache.h"
#include "TAVICore/network/PublicIPv4.h"
#include "TAVICore/testing/ServiceTest.h"

#include <QTcpServer>
#include <QTcpSocket>

namespace {

constexpr auto ipInfo = "/api/mobile/ip-info";

class PublicAddress : public ServiceTest {
protected:
    PublicAddress()
    {
        // The strangers are this same test server under another host name, so a scripted reply is
        // chosen by the path alone.
        const auto stranger = QUrl(service.url("", "stranger.example")).authority();
        auto &settings = Program::shared().settings;
        settings["IPEchoHosts"] = QJsonArray{stranger};
        settings["GeoHosts"] = QJsonArray{stranger, stranger};
        settings["InfraIPs"] = QJsonArray{"5.5.5.5"};
        // Both lambdas read the members at the time of the call, which lets a test change a reply
        // or raise the tunnel in the middle of a detection.
        service.answer = [this](const Request &request) { return answers.value(request.url, {.status = 404}); };
        api.isVPNActiveProvider = [this] { return isVPNActive; };
    }

    void backendSees(const QByteArray &address, Seconds delay = 0s)
    {
        answers[ipInfo] = {.body =
                               R"({"success": true, "lat": 1, "lon": 2, "city": "Backend", "ip": ")" + address + "\"}",
                           .delay = delay};
    }

    static ClientPublicIP &detector() { return ClientPublicIP::shared(); }
    static PublicIPGeoCache &cache() { return PublicIPGeoCache::shared(); }
    static QString city() { return cache().cached().value_or(IPInfoResponse()).city.value_or(""); }

    const RecordedLog log;
    QHash<QString, TestAnswer> answers;
    bool isVPNActive = false;
};

TEST(PublicIPv4, AdmitsWhatADeviceCanBeSeenAs)
{
    for (const auto *text : {"100.64.1.1", "172.32.0.1", "169.253.1.1", "223.1.1.1", "255.1.1.1"})
        EXPECT_TRUE(isPublicIPv4(text)) << text;
    for (const auto *text :
         {"172.31.0.1", "169.254.1.1", "192.168.0.1", "224.0.0.1", "254.1.1.1", "0.1.2.3", "1.2.3", "2a00::1", ""})
        EXPECT_FALSE(isPublicIPv4(text)) << text;
}

TEST_F(PublicAddress, RestoresOnlyAnAddressThatCanBeThePersons)
{
    for (const auto &[stored, isKept] :
         {std::pair{"8.8.8.8", true}, {"2a00::1", true}, {"10.0.0.1", false}, {"5.5.5.5", false}}) {
        Defaults::standard().set("cachedPublicIP_v3", stored);
        EXPECT_EQ(ClientPublicIP().ip().has_value(), isKept) << stored;
        EXPECT_EQ(ClientPublicIP::cachedSnapshot().has_value(), isKept) << stored;
    }
}

TEST_F(PublicAddress, IsGoodForHalfAnHourAndNeverSoughtThroughTheTunnel)
{
    const auto asks = [&] {
        const auto before = std::ranges::count(service.requests, ipInfo, &Request::url);
        await(detector().detectIfNeeded(false));
        return std::ranges::count(service.requests, ipInfo, &Request::url) > before;
    };
    backendSees("8.8.8.8");
    EXPECT_TRUE(asks());
    EXPECT_EQ(ClientPublicIP::cachedSnapshot(), "8.8.8.8");
    world.clock.jump(1799s);
    EXPECT_FALSE(asks());
    // 1799 + 1 = 1800 s is the first age that is too old. The new answer restarts the count, and
    // after the jump back its time lies 3600 s in the future, which counts as stale too.
    world.clock.jump(1s);
    EXPECT_TRUE(asks());
    world.clock.jump(-1h);
    EXPECT_TRUE(asks()) << "a clock that ran ahead";
    // The last answer is 3600 s old again and would be sought anew, so the refusal below is due to
    // the tunnel flag.
    world.clock.jump(1h);
    isVPNActive = true;
    EXPECT_FALSE(asks());
}

TEST_F(PublicAddress, AnAnswerThroughTheTunnelDoesNotEndTheRace)
{
    QTcpServer plain;
    ASSERT_TRUE(plain.listen(QHostAddress::LocalHost));
    QObject::connect(&plain, &QTcpServer::newConnection, [&] {
        plain.nextPendingConnection()->write("HTTP/1.1 200 OK\r\nContent-Length: 16\r\n\r\n{\"ip\":\"9.9.9.9\"}");
    });
    Program::shared().settings["IPEchoHosts"] = QJsonArray{"", formatted(u"localhost:%d", plain.serverPort())};
    backendSees("5.5.5.5");

    const auto detection = start(detector().forceDetect());
    ASSERT_TRUE(waitUntil([&] { return log.lines().join("").contains("matches VPN infra denylist"); }));
    world.advance(1.5s);
    await(detection);
    EXPECT_EQ(detector().ip(), "9.9.9.9");
}

TEST_F(PublicAddress, WhoAnswersForAnEchoServiceNeitherSendsUsAboutNorFloodsUs)
{
    QTcpServer plain;
    ASSERT_TRUE(plain.listen(QHostAddress::LocalHost));
    const auto url = formatted(u"http://localhost:%d/", plain.serverPort());
    QByteArray status, body;
    int connections = 0;
    QObject::connect(&plain, &QTcpServer::newConnection, [&] {
        ++connections;
        const auto length = "Content-Length: " + QByteArray::number(body.size());
        // Location goes out with 200 replies too but matters just for the 302, where following it
        // would show as a fourth connection.
        plain.nextPendingConnection()->write("HTTP/1.1 " + status + "\r\nConnection: close\r\n" + length
                                             + "\r\nLocation: /neighbour\r\n\r\n" + body);
    });
    const auto reply = [&](const QByteArray &withStatus, const QByteArray &withBody) {
        status = withStatus;
        body = withBody;
        return await(LookupClient("test").get(url));
    };
    EXPECT_EQ(reply("200 OK", "[1]"), QJsonArray{1});
    // 66560 spaces between brackets are still valid JSON, so the refusal has to come from the
    // size.
    EXPECT_FALSE(reply("200 OK", '[' + QByteArray(65 << 10, ' ') + ']'));
    EXPECT_FALSE(reply("302 Found", "[1]"));
    EXPECT_EQ(connections, 3) << "the redirect was followed";
}

TEST_F(PublicAddress, AnEchoServiceAnswersForASilentBackendAndLearnsNothingOfThePerson)
{
    // A token must be stored first, otherwise its absence from the echo request would prove
    // nothing.
    api.saveAuthToken("a-token-of-some-length");
    answers[ipInfo] = {.silent = true};
    answers["/json"] = {.body = R"({"query": "9.9.9.9"})"};
    await(detector().forceDetect());
    EXPECT_EQ(detector().ip(), "9.9.9.9");
    const auto echo = std::ranges::find(service.requests, "/json", &Request::url);
    EXPECT_TRUE(echo->headers.value("Authorization").isNull());
}

TEST_F(PublicAddress, DropsAnAnswerThatComesAfterTheTunnelRose)
{
    Program::shared().settings.remove("IPEchoHosts");
    backendSees("8.8.8.8", 1s);
    const auto detection = start(detector().forceDetect());
    ASSERT_TRUE(waitUntil([&] { return !service.requests.isEmpty(); }));
    isVPNActive = true;
    world.advance(1s);
    await(detection);
    EXPECT_FALSE(detector().ip());
}

TEST_F(PublicAddress, AsksTheBackendOnceMoreWhenAllFail)
{
    Program::shared().settings.remove("IPEchoHosts");
    answers[ipInfo] = {.body = R"({"success": false})"};
    await(detector().forceDetect());
    EXPECT_EQ(service.requests.size(), 2);
    EXPECT_FALSE(detector().ip());
}

TEST_F(PublicAddress, LearnsTheServicesAddresses)
{
    Program::shared().settings.remove("IPEchoHosts");
    answers["/api/mobile/config/vpn-infra-ips"] = {.body = R"({"ips": ["8.8.8.8"]})"};
    await(detector().refreshInfraIPsFromBackend());
    // An empty list must not wipe the learned one, and the learned one must outlive the object: a
    // new detector still refuses 8.8.8.8.
    answers["/api/mobile/config/vpn-infra-ips"] = {.body = R"({"ips": []})"};
    await(detector().refreshInfraIPsFromBackend());
    backendSees("8.8.8.8");
    ClientPublicIP relaunched;
    await(relaunched.forceDetect());
    EXPECT_FALSE(relaunched.ip());
}

TEST_F(PublicAddress, PlaceComesFromTheFirstProviderThatKnowsIt)
{
    Defaults::standard().set("cachedPublicIP_v3", "8.8.8.8");
    int updates = 0;
    const auto watch = observe<PublicIPGeoCacheUpdated>([&] { ++updates; });
    backendSees("8.8.8.8");
    answers["/8.8.8.8/json/"] = {.body = R"({"ip": "8.8.8.8", "city": "One", "longitude": 2})"};
    answers["/8.8.8.8"] = {
        .body = R"({"ip": "8.8.8.8", "city": "Two", "country_code": "DE", "latitude": 1, "longitude": 2})"};
    await(cache().refreshIfNeeded(false));
    EXPECT_EQ(cache().cached(), (IPInfoResponse{"8.8.8.8", std::nullopt, "DE", "Two", 1, 2}));

    // Without force the stored record stands. With force neither provider is usable, the first for
    // want of a latitude and the second for its success flag despite a full place, so the
    // backend's city is taken.
    answers["/8.8.8.8"].body = R"({"success": false, "city": "Two", "latitude": 1, "longitude": 2})";
    await(cache().refreshIfNeeded(false));
    EXPECT_EQ(city(), "Two");
    await(cache().refreshIfNeeded(true));
    EXPECT_EQ(city(), "Backend");
    settle();
    EXPECT_EQ(updates, 2);
}

TEST_F(PublicAddress, AServersAddressIsNeverThePersonsPlace)
{
    world.network.names["node.example"] = {QHostAddress("7.7.7.7")};
    backendSees("7.7.7.7");
    await(cache().refreshIfNeeded(true));
    EXPECT_EQ(city(), "Backend") << "no server is known yet";

    // gone.example has no address in the test network and must not keep node.example from being
    // resolved. The bare cached() call below is made for its effect: it sets off the lookup that
    // settle() lets finish.
    cache().serverHostnamesProvider = [] { return QStringList{"gone.example", "node.example"}; };
    cache().cached();
    settle();
    EXPECT_FALSE(cache().cached());

    // A blocked name service doesn't take the guard away.
    world.network.names.remove("node.example");
    world.clock.jump(601s);
    await(cache().refreshIfNeeded(true));
    settle();
    await(cache().refreshIfNeeded(true));
    EXPECT_FALSE(Defaults::standard().has("cachedRealIP"));
}

TEST_F(PublicAddress, AServersAddressIsNoSeed)
{
    Defaults::standard().set("cachedPublicIP_v3", "7.7.7.7");
    Defaults::standard().set("cachedRealIP", QByteArray(R"({"query": "8.8.8.8", "city": "Home"})"));
    cache().serverHostnamesProvider = [] { return QStringList{"7.7.7.7"}; };
    cache().cached();
    settle();
    await(cache().refreshIfNeeded(true));
    EXPECT_TRUE(service.requests.isEmpty());
    EXPECT_FALSE(ClientPublicIP::cachedSnapshot());
    EXPECT_EQ(city(), "Home");
}

TEST_F(PublicAddress, ReadsAnOlderRecordOnce)
{
    for (const auto &[stored, place] :
         {std::pair{R"({"query": 5, "ip": "8.8.8.8", "city": "Old"})", "Old"}, {"[", ""}}) {
        // The marker stops a second migration, so it is removed for each pass. A query of the
        // wrong type doesn't spoil the first record, while the second can't be parsed and yields
        // no place.
        Defaults::standard().remove("cachedRealIPMigratedToV259");
        Defaults::standard().set("cachedRealIP", QByteArray(stored));
        EXPECT_EQ(PublicIPGeoCache().cached().value_or(IPInfoResponse()).city.value_or(""), place);
    }
    EXPECT_FALSE(Defaults::standard().has("cachedRealIP"));
}

TEST_F(PublicAddress, AnExitThatNoServerIsNamedByDoesNotReplaceThePersonsPlace)
{
    Defaults::standard().set("cachedPublicIP_v3", "8.8.8.8");
    Defaults::standard().set("cachedRealIP", QByteArray(R"({"query": "8.8.8.8", "city": "Home"})"));
    isVPNActive = true;
    backendSees("7.7.7.7");
    await(cache().refreshIfNeeded(true));
    EXPECT_EQ(city(), "Home");
}

} // namespace
