#include "Platform/json/Json.h"
#include "Platform/testing/TestWorld.h"
#include "TAVICore/protection/DNSProtectionDomainInput.h"
#include "TAVICore/protection/DNSProtectionState.h"

#include <gtest/gtest.h>

using enum DNSProtectionCategory;

namespace {

/// The state of a service that knows no more than it must, with members added.
std::optional<DNSProtectionState> state(const char *more = "")
{
    return tryDecode<DNSProtectionState>(QByteArray(R"({"available": true, "ads": {"enabled": true, "chosen": false},
        "trackers": {"enabled": false, "chosen": true}, "mode": "m", "days": [], "today": {"ads": 2}, "total": {})")
                                         + more + "}");
}

} // namespace

TEST(ProtectionRecords, NewerFieldsOfTheStateFailAlone)
{
    const auto bare = state();
    EXPECT_EQ(bare->today[ads], 2);
    EXPECT_FALSE(bare->hasV2());
    EXPECT_EQ(bare->kind(ads), (DNSProtectionAdult{true, false, true}));
    EXPECT_EQ(bare->kind(adult), DNSProtectionAdult());
    EXPECT_FALSE(bare->kind(mining));

    const auto odd = state(R"(, "adult": {}, "mining": {"enabled": 1}, "exceptions": [{"domain": "a.example"}, {}],
        "countryList": [{"code": "DE", "name": "Germany"}], "countries": {"ads": {"DE": false}},
        "byCountry": {"days": {}, "today": {"ads": {"DE": 1}}})");
    EXPECT_EQ(odd->adult, DNSProtectionAdult());
    EXPECT_FALSE(odd->mining || odd->exceptions);
    EXPECT_TRUE(odd->hasV2());
    EXPECT_FALSE(odd->countries->blocks(ads, "DE"));
    EXPECT_TRUE(odd->countries->blocks(ads, "FR") && odd->countries->blocks(trackers, "DE")
                && odd->countries->blocks(adult, "DE"));
    EXPECT_EQ(odd->byCountry->today.value(ads, "DE"), 1);
    EXPECT_EQ(decode<DNSProtectionException>(R"({"domain": "a.example", "ads": "no"})"),
              (DNSProtectionException{"a.example", "a.example"}));

    for (const auto *faulty : {R"(, "mode": null)", R"(, "ads": {"enabled": true})", R"(, "today": {"ads": "2"})"})
        EXPECT_FALSE(state(faulty)) << faulty;
    EXPECT_TRUE(state(R"(, "today": {"fraud": "2"})"));
}

TEST(ProtectionRecords, ADayTellsOnlyWhatWasBlocked)
{
    DNSProtectionDay day{.date = "2025-03-01"};
    EXPECT_EQ(encode(day), R"({"ads":0,"adult":0,"date":"2025-03-01","trackers":0})");
    day.counts[malware] = 3;
    day.byCountry = DNSProtectionCountryCounts{.ads = {{"DE", 0}}};
    EXPECT_EQ(encode(day), R"({"ads":0,"adult":0,"date":"2025-03-01","malware":3,"trackers":0})");
    EXPECT_EQ(encode(day.counts),
              R"({"ads":0,"adult":0,"fraud":0,"malware":3,"mining":0,"newDomains":0,"trackers":0})");

    DNSProtectionDay other{.date = "2025-03-02"};
    other.counts[trackers] = 4;
    const auto larger = day.maxed(other);
    EXPECT_EQ(larger.date, day.date);
    EXPECT_EQ(larger.counts[malware] + larger.counts[trackers], 7);
    EXPECT_FALSE(larger.byCountry);

    DNSProtectionChange change{.today = "2025-03-01"};
    change.kinds[malware] = false;
    EXPECT_EQ(encode(change), R"({"malware":false,"today":"2025-03-01"})");
}

TEST(ProtectionRecords, FilterCodesAreToldByTheTableOrByTheirForm)
{
    const QList<DNSProtectionCode> codes{
        {"0.0.12.1", "ads", "DE"}, {"0.0.12.2", "trackers", "DE"}, {"0.0.7.1", "odd", "FR"}, {"0.1", "ads", "XX"}};
    const DNSProtectionCodeTable table(codes);
    using Meaning = DNSProtectionCodeTable::Meaning;
    EXPECT_EQ(table.resolve("12.1"), (Meaning{ads, "DE"}));
    EXPECT_EQ(table.resolve("0.0.12.2"), (Meaning{trackers, "DE"}));
    EXPECT_EQ(table.resolve("0.0.99.2"), (Meaning{trackers, "other"}));
    EXPECT_EQ(table.resolve("7.7"), (Meaning{newDomains, "other"}));
    for (const auto *unknown : {"1.0.12.1", "0.0.12.9", "12", ""})
        EXPECT_FALSE(table.resolve(unknown)) << unknown;
    EXPECT_EQ(DNSProtectionCodeTable::countryByNumber(codes), (QMap<QString, QString>{{"12", "DE"}, {"7", "FR"}}));
}

TEST(ProtectionRecords, APastedAddressGivesItsDomain)
{
    const QString longLabel(63, 'a');
    const std::pair<QString, std::optional<QString>> cases[] = {
        {" HTTPS://user:pass@www.Example.com:8443/a?b#c \n", "example.com"},
        {"https://example.com/@anna", "example.com"},
        {"a.com/?u=https://evil.com", "a.com"},
        {"*.*.ads.example.net.", "ads.example.net"},
        {"www.com", "www.com"},
        {"президент.рф", "президент.рф"},
        {"हिन्दी.भारत", "हिन्दी.भारत"},
        {"1.2.3.com", "1.2.3.com"},
        {longLabel + ".com", longLabel + ".com"},
        {"a" + longLabel + ".com", {}},
        {"192.168.0.1", {}},
        {"example.123", {}},
        {"localhost", {}},
        {"a..com", {}},
        {"-a.com", {}},
        {"a-.com", {}},
        {"a_b.com", {}},
        {"example.com:http", {}},
        {"", {}},
    };
    for (const auto &[typed, domain] : cases)
        EXPECT_EQ(DNSProtectionDomainInput::normalize(typed), domain) << qPrintable(typed);
}
