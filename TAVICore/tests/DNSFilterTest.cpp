#include "Platform/defaults/Defaults.h"
#include "Platform/files/Files.h"
#include "Platform/json/Json.h"
#include "Platform/testing/TestWorld.h"
#include "TAVICore/brand/AppGroup.h"
#include "TAVICore/protection/DNSFilterEventSink.h"
#include "TAVICore/protection/DNSProtectionDayStore.h"
#include "TAVICore/protection/DNSProtectionZuriruRules.h"
#include "TAVICore/protection/DayKey.h"

#include <gtest/gtest.h>

namespace {

using Counts = DNSProtectionCounts;
using Days = DNSProtectionDayStore;
using Sites = DNSBlockedSitesStore;
using Rules = DNSProtectionZuriruRules;

class DNSFilterTest : public testing::Test {
protected:
    static Counts counts(std::array<qint64, 7> values) { return {{values}}; }
    static Counts today() { return Days::lastDays(1).first().counts; }
    static QMap<QString, qint64> totals()
    {
        QMap<QString, qint64> totals;
        for (const auto &site : Sites::entries())
            totals.insert(site.id(), site.total());
        return totals;
    }
    void block(const QString &domain)
    {
        sink.handle(R"({"type": "blocked_domains", "items": [{"code": "1.1", "domain": ")" + domain + "\"}]}");
    }

    TestWorld world;
    DNSFilterEventSink sink;
};

} // namespace

TEST_F(DNSFilterTest, EventsAreAddedUpAndWrittenTenSecondsAfterTheFirst)
{
    for (const auto *nothing : {"", "[1]", R"({"type": "blocked", "ads": "3", "trackers": -3})", R"({"ads": 1})"})
        sink.handle(nothing);
    world.advance(5s);
    const QString event = R"({"type": "blocked", "ads": 2, "trackers": 1, "codes":
        {"5.1": 2, "9.2": 1, "12.4": 3, "1.7": 1, "12.3": 9, "x.1": 9, "12": 9, "1.2.3": 9, "1234.1": 9, "5.2": 0}})";
    sink.handle(event);
    world.advance(9s);
    sink.handle(event);
    sink.handle(R"({"type": "blocked_domains", "items": [{"domain": "Ad.example", "code": "5.1", "n": 2}, 7,
        {"domain": "ad.example", "code": "5.1", "n": 0}, {"domain": "ad.example", "code": "9.2"}, {"domain": "x"}]})");
    EXPECT_EQ(today(), Counts());

    world.advance(1s);
    EXPECT_EQ(today(), counts({4, 2, 0, 6, 0, 0, 2}));
    EXPECT_EQ(Days::pendingUpload({{"5", "de"}}).first().byCountry,
              (DNSProtectionCountryCounts{{{"de", 4}}, {{"other", 2}}}));
    EXPECT_EQ(Days::pendingUpload({}).first().byCountry, std::nullopt);
    EXPECT_EQ(totals(), (QMap<QString, qint64>{{"ad.example|5.1", 3}, {"ad.example|9.2", 1}}));

    for (int times = 0; times < 3; ++times)
        sink.handle(R"({"type": "blocked", "ads": 1e300})");
    sink.flushNow();
    EXPECT_EQ(today().values[0], std::numeric_limits<qint64>::max());
}

TEST_F(DNSFilterTest, TheFilterIsActiveUntilTheEngineSaysOtherwise)
{
    EXPECT_EQ(DNSFilterEventSink::isFilterActive(), std::nullopt);
    DNSFilterEventSink::resetFilterState();
    sink.handle(R"({"type": "filter_state", "active": 0})");
    EXPECT_EQ(DNSFilterEventSink::isFilterActive(), true);
    for (int times = 0; times < 2; ++times) {
        world.advance(1s);
        sink.handle(R"({"type": "filter_state", "active": false})");
    }
    EXPECT_EQ(DNSFilterEventSink::isFilterActive(), false);
    EXPECT_EQ(AppGroup::defaults().get<double>("dnsFilterChangedAt.v1"), TestClock::start + 1);
}

TEST_F(DNSFilterTest, ADayIsUploadedAgainWhenItHasGrown)
{
    AppGroup::defaults().set("dnsProtectionDays.v1", QByteArray("damaged"));
    Days::add(counts({5, 2, 1, -1}));
    AppGroup::defaults().set("dnsProtectionLastUploaded.v1",
                             QVariantMap{{dayKey(world.clock.now()), QVariantList{5, 2, 1}}});
    EXPECT_TRUE(Days::pendingUpload({}).isEmpty());
    Days::add(counts({0, 0, 0, 1}));
    world.advance(7 * 24h);
    Days::add(counts({1}));
    const auto pending = Days::pendingUpload({});
    EXPECT_EQ(pending,
              (QList<DNSProtectionDay>{{dayKey(TestClock::start), counts({5, 2, 1, 1})},
                                       {dayKey(world.clock.now()), counts({1})}}));
    Days::markUploaded(pending);
    EXPECT_TRUE(Days::pendingUpload({}).isEmpty());
    EXPECT_EQ(Days::lastUploadAt(), world.clock.now());

    world.advance(24h);
    Days::add(counts({1}));
    EXPECT_EQ(Days::lastDays(9).first().counts, Counts());
}

TEST_F(DNSFilterTest, SitesAreKeptForAWeekAndTwoThousandAtMost)
{
    Files::replace(*AppGroup::file("dnsBlockedSites.v1.json"), R"([{"domain": "a", "code": "", "days": {}}])");
    Sites::record({{"Old.example", "1.1", 2}, {"", "1.1"}, {QString(254, 'a'), "1.1"}, {"none.example", "1.1", 0}});
    world.advance(6 * 24h);
    Sites::record({{"old.example", "1.1"}});
    EXPECT_EQ(totals(), (QMap<QString, qint64>{{"old.example|1.1", 3}}));
    world.advance(24h);
    EXPECT_EQ(totals(), (QMap<QString, qint64>{{"old.example|1.1", 1}}));

    // So many don't wait for the timer.
    QJsonArray items;
    for (int number = 0; number < Sites::maxEntries; ++number)
        items << QJsonObject{{"domain", QString::number(number)}, {"code", "1.1"}};
    sink.handle(QString::fromUtf8(printJson(QJsonObject{{"type", "blocked_domains"}, {"items", items}})));
    const auto kept = totals();
    EXPECT_EQ(kept.size(), Sites::maxEntries);
    EXPECT_FALSE(kept.contains("old.example|1.1"));
}

TEST_F(DNSFilterTest, WhatWasClearedDoesNotComeBack)
{
    block("stored.example");
    sink.flushNow();
    block("waiting.example");
    world.advance(1s);
    Sites::clear();
    EXPECT_TRUE(totals().isEmpty());
    world.advance(1s);
    block("stored.example");
    sink.flushNow();
    EXPECT_EQ(totals(), (QMap<QString, qint64>{{"stored.example|1.1", 1}}));

    // Cleared by a clock that ran ahead.
    world.clock.jump(48h);
    Sites::clear();
    world.clock.jump(-48h);
    block("new.example");
    sink.flushNow();
    EXPECT_EQ(totals().keys(), QStringList{"new.example|1.1"});

    // Blocked under such a clock.
    world.clock.jump(48h);
    block("ahead.example");
    sink.flushNow();
    world.clock.jump(-48h);
    Sites::clear();
    Sites::clear();
    EXPECT_TRUE(totals().isEmpty());
    block("last.example");
    sink.flushNow();
    EXPECT_EQ(totals().keys(), QStringList{"last.example|1.1"});
}

TEST_F(DNSFilterTest, CountsOfAnAccountThatHasLeftAreNotWrittenAtTheStop)
{
    DNSFilterEventSink tunnel;
    tunnel.handle(R"({"type": "blocked", "ads": 5, "codes": {"1.1": 5}})");
    DNSProtectionDayStore::clear();
    tunnel.flushNow();
    EXPECT_TRUE(DNSProtectionDayStore::pendingUpload({}).isEmpty());

    tunnel.handle(R"({"type": "blocked", "ads": 2})");
    tunnel.flushNow();
    EXPECT_EQ(DNSProtectionDayStore::lastDays(1).last().counts[DNSProtectionCategory::ads], 2);
}

TEST_F(DNSFilterTest, ThePersonsSwitchesBecomeTwoLinesOfTheDocument)
{
    DNSProtectionState state{
        .trackers = {.enabled = true},
        .malware = DNSProtectionAdult(),
        .newDomains = DNSProtectionAdult(),
        .countries = {{.ads = {{"de", false}, {"nl", true}}, .trackers = {{"nl", false}}}},
        .exceptions = {{{.domain = "example.com", .trackers = false},
                        {.domain = "президент.рф", .ads = false},
                        {.domain = "Upper.com"},
                        {.domain = "a.com\n"},
                        {.domain = "neither.com", .ads = false, .trackers = false}}},
        .codes = {{{"0.0.3.2", "trackers", "nl"},
                   {"0.0.3.1", "ads", "nl"},
                   {"0.0.12.1", "ads", "de"},
                   {"0.0.12.4", "fraud", "de"},
                   {"0.0.123.1", "ads", "de"}}},
    };
    Rules::save(state);
    EXPECT_EQ(Rules::tomlLines(Rules::load()), "");

    state.countryList = {{{"de", "Germany"}}};
    Rules::save(state);
    EXPECT_EQ(Rules::tomlLines(Rules::load()),
              "dns_filter_off_codes = [\"*.1\", \"*.5\", \"12.1\", \"3.2\"]\n"
              "dns_filter_exceptions = [{ domain = \"example.com\", ads = true, trackers = false }, "
              "{ domain = \"xn--d1abbgf6aiiy.xn--p1ai\", ads = false, trackers = true }]\n");
    EXPECT_EQ(Rules::load()->countryByNumber["12"], "de");

    state.exceptions = QList<DNSProtectionException>(250, {.domain = "example.com"});
    EXPECT_EQ(Rules::rules(state).exceptions.size(), Rules::maxExceptions);
}
