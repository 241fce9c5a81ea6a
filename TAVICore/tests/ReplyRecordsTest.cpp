/*
 * Checks how JSON records from the service are decoded, which defects are tolerated and which
 * reject the whole record, and what the values derived from them look like. Most tests decode a
 * literal and ask the record's helpers; some encode it again to show what is written back.
 */
#include "Platform/json/Json.h"
#include "Platform/testing/TestWorld.h"
#include "TAVICore/connection/Bypass.h"
#include "TAVICore/diagnosis/Diagnostics.h"
#include "TAVICore/network/IPInfo.h"
#include "TAVICore/network/NetworkPolicy.h"
#include "TAVICore/usage/Usage.h"

#include <gtest/gtest.h>

TEST(ReplyRecords, BypassSettingsTellAnEmptyListFromNone)
{
    for (const auto &[json, has] : {std::pair(R"({"enabled": true})", false),
                                    {R"({"enabled": true, "domainsOff": null})", false},
                                    {R"({"enabled": true, "domainsOff": ["a", 1]})", false},
                                    {R"({"enabled": true, "domainsOff": []})", true}}) {
        // The flag is set just for a readable list of strings, so null and a list with a number in
        // it count as absent. Encoding doesn't carry the flag: all four inputs give the same text.
        const auto settings = decode<BypassSettings>(json);
        EXPECT_EQ(settings.hasDomainsOffField, has) << json;
        EXPECT_EQ(encode(settings), R"({"domains":[],"domainsOff":[],"enabled":true,"sites":[],"zones":[]})");
    }
    EXPECT_FALSE(tryDecode<BypassSettings>(R"({"enabled": true, "zones": "ru"})"));

    const auto saved = decode<BypassSettingsSaveResult>(R"({"data": {"zones": []}, "rejected": ["a"]})");
    EXPECT_FALSE(saved.data);
    EXPECT_EQ(saved.rejected, QStringList("a"));
}

TEST(ReplyRecords, BypassSitesHaveNamesInTheLanguageOrInEnglish)
{
    const auto catalog = decode<BypassCatalog>(R"({"zones": [], "sites": [
        {"id": "a", "name": {"de": "A-de", "en": "A"}, "domains": ["a.example", "b.example"]}, {"id": "x", "name": {}},
        {"id": "c", "name": {"fr": "C"}, "domains": []}]})");
    // The site "x", with neither names nor domains, is dropped without harm to the others, whereas
    // an incomplete zone fails the whole catalogue. Names fall back from the language to English
    // and then to the id, as with "c", which has just a French name.
    ASSERT_EQ(catalog.sites.size(), 2);
    EXPECT_EQ(catalog.sites[0].localizedName("de"), "A-de");
    EXPECT_EQ(catalog.sites[0].localizedName("it"), "A");
    EXPECT_EQ(catalog.sites[1].localizedName("de"), "c");
    EXPECT_EQ(catalog.sites[0].mainDomain(), "a.example");
    EXPECT_EQ(catalog.sites[1].mainDomain(), "c");
    EXPECT_FALSE(tryDecode<BypassCatalog>(R"({"zones": [{"id": "x"}]})"));
}

TEST(ReplyRecords, TheNetworkPolicyGivesAddressesOfTheService)
{
    const auto policy = decode<NetworkPolicyResponse>(R"({"backendRoutes": [
        {"ips": [""], "cidrs": []}, {"cidrs": ["198.51.100.0/24"], "ips": []}, {"ips": ["192.0.2.1", "2001:db8::1"]}]})");
    // Single addresses become networks of one, /32 for IPv4 and /128 for IPv6, and the empty one
    // is skipped. The first address is the first network without its prefix length, here
    // 198.51.100.0.
    EXPECT_EQ(policy.allCIDRs(), QStringList({"198.51.100.0/24", "192.0.2.1/32", "2001:db8::1/128"}));
    EXPECT_EQ(policy.firstBackendIP(), "198.51.100.0");
    EXPECT_FALSE(decode<NetworkPolicyResponse>(R"({"backendRoutes": []})").firstBackendIP());
    EXPECT_FALSE(tryDecode<NetworkPolicyResponse>(R"({"backendRoutes": [], "limitedDns": {}})"));

    TestWorld world;
    const auto bundled = NetworkPolicyResponse::bundledDefault();
    EXPECT_TRUE(bundled.allCIDRs().isEmpty() && !bundled.firstBackendIP());
    EXPECT_TRUE(decode<NetworkPolicyResponse>(encode(bundled)).backendRoutes[0].cidrs);
}

TEST(ReplyRecords, OnlyPublicAddressesAreShown)
{
    for (const auto *address :
         {"10.1.2.3", "192.168.0.1", "172.16.0.1", "172.31.255.255", "127.0.0.1", "::1", "0.0.0.0", ""})
        EXPECT_EQ(IPInfoResponse{.query = address}.ip(), "---") << address;
    for (const auto *address : {"172.15.0.1", "172.32.0.1", "172.2.0.1", "8.8.8.8", "2001:db8::1"})
        EXPECT_EQ(IPInfoResponse{.query = address}.ip(), address);
    EXPECT_EQ((IPInfoResponse{.countryCode = "DE", .city = "Berlin"}.location()), "Berlin, DE");
    EXPECT_EQ(IPInfoResponse{.countryCode = "DE"}.location(), "DE");
}

TEST(ReplyRecords, VolumesAreTextsOfWholeNumbers)
{
    const TestWorld world;
    // Text that isn't wholly an integer, or doesn't fit in 64 bits, counts as 0. The unit is
    // chosen before rounding: 1048575 is below 1048576 and stays in KB, where 1023.999 is printed
    // as 1024.00. Negative volumes stay in bytes.
    const std::pair<const char *, const char *> cases[] = {{"", "0 B"},
                                                           {"a", "0 B"},
                                                           {"1.5", "0 B"},
                                                           {" 5", "0 B"},
                                                           {"99999999999999999999", "0 B"},
                                                           {"+7", "7 B"},
                                                           {"-5", "-5 B"},
                                                           {"1023", "1023 B"},
                                                           {"1536", "1.50 KB"},
                                                           {"1048575", "1024.00 KB"},
                                                           {"1048576", "1.00 MB"},
                                                           {"1073741824", "1.00 GB"}};
    for (const auto &[bytes, text] : cases)
        EXPECT_EQ(VPNUsageStats::formatBytes(bytes), text) << bytes;
    EXPECT_FALSE(tryDecode<VPNUsageStats>(R"({"totalVolumeBytes": 5})"));
}

TEST(ReplyRecords, BothKindsOfProbesStandInOneList)
{
    DiagnosticsPayload payload{.probes = {{.name = "network", .ok = true}}, .probesV2 = {{.id = "loc_tcp", .ms = 5}}};
    const auto json = decode<QJsonObject>(encode(payload));
    // The newer probes are appended to the older ones under the one key probes, so a reader tells
    // them apart by their fields, name or id.
    EXPECT_FALSE(json.contains("probesV2") || json.contains("userReason"));
    ASSERT_EQ(json["probes"].toArray().size(), 2);
    EXPECT_EQ(json["probes"][0]["name"], "network");
    EXPECT_EQ(json["probes"][1]["id"], "loc_tcp");
    EXPECT_EQ(decode<DiagnosticTargets>(R"({"public": []})").publicTargets->size(), 0);
}
