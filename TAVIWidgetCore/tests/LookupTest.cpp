#include "Platform/testing/RecordedLog.h"
#include "TAVICore/testing/ServiceTest.h"
#include "TAVIWidgetCore/lookup/GeoFetcher.h"
#include "TAVIWidgetCore/lookup/NetworkChangeMonitor.h"

namespace {

constexpr auto serverList = "/api/mobile/config/vpn-infra-ips?format=full";

class Lookup : public ServiceTest {
protected:
    Lookup()
    {
        const auto stranger = QUrl(service.url("", "stranger.example")).authority();
        GeoProvider::allow();
        Program::shared().settings["WidgetGeoHosts"] = QJsonArray{stranger, stranger, stranger};
        service.answer = [this](const Request &request) { return answers.value(request.url, {.status = 404}); };
    }

    static QString failureOf(Task<GeoResult> lookup)
    {
        try {
            await(lookup);
        } catch (const GeoError &error) {
            return error.what();
        }
        return {};
    }

    const RecordedLog log;
    QHash<QString, TestAnswer> answers;
};

TEST_F(Lookup, GoesOnToTheProviderThatAnswers)
{
    answers["/geoip"] = {.status = 429};
    answers["/json/"] = {.body = R"({"ip": "2a00::1", "country_code": "de", "country_name": "Germany", "city": "",
                                     "org": "HETZNER Online", "asn": 4200000000})"};
    const auto geo = await(GeoFetcher::fetch());
    EXPECT_FALSE(geo.ipv4);
    EXPECT_EQ(geo.primaryIP(), "2a00::1");
    EXPECT_EQ(geo.flagEmoji(), "🇩🇪");
    EXPECT_EQ(geo.locationLine(), "Germany");
    EXPECT_EQ(geo.asn, "4200000000");
    EXPECT_EQ(geo.vpnFlag, GeoResult::VPNFlag::likely);
    EXPECT_EQ(service.requests.size(), 2);
}

TEST_F(Lookup, SaysWhyTheFirstProviderFailed)
{
    const std::pair<TestAnswer, const char *> cases[] = {
        {{.status = 404}, "Server returned HTTP 404."},
        {{.body = "[]"}, "Couldn't parse response: not a JSON object"},
        {{.body = R"({"ip": ""})"}, "Couldn't parse response: missing ip field at ip"},
    };
    for (const auto &[answer, reason] : cases) {
        answers["/geoip"] = answer;
        EXPECT_EQ(failureOf(GeoFetcher::fetch()), QString("Lookup failed: ") + reason);
    }
    Program::shared().settings.remove("WidgetGeoHosts");
    EXPECT_EQ(failureOf(GeoFetcher::fetch()), "No IP-lookup providers configured.");
}

TEST_F(Lookup, AsksNobodyElseAfterTwelveSeconds)
{
    answers["/geoip"] = answers["/json/"] = {.status = 500, .delay = 6s};
    const auto lookup = start(GeoFetcher::fetch());
    for (const int asked : {1, 2}) {
        ASSERT_TRUE(waitUntil([&] { return service.requests.size() == asked; }));
        world.advance(6s);
    }
    EXPECT_NE(failureOf(lookup), "");
    EXPECT_EQ(service.requests.size(), 2);
}

TEST_F(Lookup, NamesOurOwnServerAsTheServiceDoes)
{
    Program::shared().settings["InfraServers"] = QJsonArray{QJsonObject{{"ip", "7.7.7.7"}, {"city", "Built-in"}}};
    answers["/geoip"] = {.body = R"({"ip": "7.7.7.7", "country": "Nowhere", "city": "Guess", "organization": "OVH"})"};
    EXPECT_EQ(await(GeoFetcher::fetch()).locationLine(), "Nowhere · Built-in");

    answers[serverList] = {.body = R"({"entries": [{"ip": "7.7.7.7", "country": "Finland"}]})"};
    await(TaviInfraConfig::refreshIfNeeded());
    const auto geo = await(GeoFetcher::fetch());
    EXPECT_EQ(geo.locationLine(), "Finland · Guess");
    EXPECT_EQ(geo.isp, "TAVI");
    EXPECT_EQ(geo.vpnFlag, GeoResult::VPNFlag::confirmed);
}

TEST_F(Lookup, ServerListIsFetchedDailyAndSurvivesBadReplies)
{
    const auto fetches = [&] {
        service.requests.clear();
        await(TaviInfraConfig::refreshIfNeeded());
        return !service.requests.isEmpty();
    };
    answers[serverList] = {.body = R"({"entries": [{"ip": "7.7.7.7"}]})"};
    EXPECT_TRUE(fetches());
    world.clock.jump(24h);
    EXPECT_FALSE(fetches());
    world.clock.jump(1s);
    for (const TestAnswer &bad : {TestAnswer{.status = 500}, {.status = 204}, {.body = R"({"entries": [{}]})"}}) {
        answers[serverList] = bad;
        EXPECT_TRUE(fetches());
        EXPECT_EQ(TaviInfraConfig::entries().size(), 1);
    }
    world.clock.jump(-48h);
    EXPECT_TRUE(fetches()) << "a clock that ran ahead";
}

TEST_F(Lookup, ABurstOfNetworkChangesIsOne)
{
    int changes = 0;
    const NetworkChangeMonitor monitor([&] { ++changes; });
    world.advance(1s);
    EXPECT_EQ(changes, 1);
    for (int update = 0; update < 3; ++update) {
        world.network.path = NetworkPath();
        world.advance(0.4s);
    }
    EXPECT_EQ(changes, 1);
    world.advance(0.2s);
    EXPECT_EQ(changes, 2);
}

} // namespace
