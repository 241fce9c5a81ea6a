#include "Platform/network/HostAndPort.h"
#include "Platform/process/Program.h"
#include "Platform/testing/TestWorld.h"
#include "TAVICore/catalogue/VPNEntries.h"
#include "TAVICore/policy/ClientPolicy.h"
#include "TAVICore/tunnel/ConfigLink.h"
#include "TAVICore/tunnel/ServiceChannel.h"
#include "TAVICore/tunnel/TrustZuriruConfig.h"

#include <gtest/gtest.h>

namespace {

using Config = TrustZuriruConfig;

class TunnelConfigTest : public testing::Test {
protected:
    static Config withQuery(const QString &query) { return Config::parse("tt://u:p@node.example?" + query).value(); }

    TestWorld world;
};

} // namespace

TEST_F(TunnelConfigTest, HostsAreToldFromTheirPorts)
{
    const std::pair<QString, HostAndPort> cases[] = {
        {"node.example:443", {"node.example", 443}}, {"node.example", {"node.example"}},
        {"node.example:", {"node.example"}},         {"node.example:65536", {"node.example"}},
        {"node.example: 1", {"node.example"}},       {"[2001:db8::1]:443", {"2001:db8::1", 443}},
        {"[2001:db8::1]", {"2001:db8::1"}},          {"2001:db8::1", {"2001:db8::1"}},
    };
    for (const auto &[text, parts] : cases) {
        EXPECT_EQ(HostAndPort::parse(text), parts) << qPrintable(text);
        EXPECT_EQ(HostAndPort::parse(parts.text()), parts) << qPrintable(text);
    }
}

TEST_F(TunnelConfigTest, ALinkIsReadAsItWasWritten)
{
    const ConfigLink link{"ann@home",
                          "\ufeffp:/?#@%25 ü",
                          "2001:db8::1",
                          443,
                          {{"addrs", "[2001:db8::1]:443,192.0.2.1:443"}, {"x", "a&b=c+#"}},
                          "🇩🇪 Berlin"};
    EXPECT_EQ(ConfigLink::parse(link.text()), link);
    EXPECT_EQ(ConfigLink::parse("tt://u:p@ss%zz@Node.Example/?flag&next=tt://x#A label"),
              (ConfigLink{"u", "p@ss%zz", "Node.Example", {}, {{"flag", ""}, {"next", "tt://x"}}, "A label"}));

    for (const auto *text : {"TT://u:p@node", "https://u:p@node", " tt://node", "tt://no de", "tt://node\n",
                             "tt://node:65536", "tt://node:x", "tt://[node]:443", "tt://no\"de"})
        EXPECT_EQ(Config::parse(QString(text)), std::nullopt) << text;
}

TEST_F(TunnelConfigTest, ALinkGivesTheEndpoint)
{
    using Endpoint = Config::EndpointConfig;
    const auto plain = withQuery("").endpoint;
    EXPECT_EQ(
        plain,
        (Endpoint{.hostname = "node.example", .addresses = {"node.example:8444"}, .username = "u", .password = "p"}));
    const std::pair<QString, void (*)(Endpoint &)> cases[] = {
        {"hostname=b&sni=x&sni=a", [](Endpoint &e) { e.hostname = "a"; }},
        {"hostname=b&protocol=HTTP3&skip_verify=1", [](Endpoint &e) { e.hostname = "b"; }},
        {"skip_verify=false&skip_verification=true", [](Endpoint &e) { e.skipVerification = true; }},
        {"protocol=http3", [](Endpoint &e) { e.upstreamProtocol = Config::UpstreamProtocol::http3; }},
        {"has_ipv6=true&anti_dpi=1", [](Endpoint &e) { e.hasIpv6 = true, e.antiDpi = false; }},
        {"addrs=192.0.2.1:443,%5B2001:db8::1%5D:443,2001:db8::1:443,192.0.2.1:0,192.0.2.1:65536,name:443",
         [](Endpoint &e) { e.addresses = QStringList{"192.0.2.1:443", "[2001:db8::1]:443"}; }},
        {"addrs=name:443", [](Endpoint &) {}},
    };
    for (const auto &[query, change] : cases) {
        auto expected = plain;
        change(expected);
        EXPECT_EQ(withQuery(query).endpoint, expected) << qPrintable(query);
    }
    EXPECT_EQ(Config::parse("trusttunnel://[2001:db8::1]:443")->endpoint.addresses, QStringList{"[2001:db8::1]:443"});
}

TEST_F(TunnelConfigTest, JsonGivesTheEndpoint)
{
    EXPECT_EQ(Config::parse(QJsonObject{{"host", "node"}}), std::nullopt);
    EXPECT_EQ(Config::parse(QJsonObject{{"sni", "node"}, {"host", "node"}, {"port", 70000}}), std::nullopt);
    const auto config = Config::parse(QJsonObject{{"hostname", 1},
                                                  {"sni", "name"},
                                                  {"host", "2001:db8::1"},
                                                  {"port", "443"},
                                                  {"password", "p"},
                                                  {"skip_verification", false},
                                                  {"skip_verify", true}});
    EXPECT_EQ(config->endpoint,
              (Config::EndpointConfig{.hostname = "name", .addresses = {"[2001:db8::1]:8444"}, .password = "p"}));
}

TEST_F(TunnelConfigTest, EntryLinksTakeTheDNSServersOfThePersonsOwnLink)
{
    EXPECT_EQ(Config::parseDNSList("tls://ab, TLS://abc ,,name,1.1.1.1:53,tls://a b,::1,%5B::2%5D:53,8.8.8.8"),
              (QStringList{"TLS://abc", "1.1.1.1:53", "::1", "[::2]:53"}));
    const auto builtIn = withQuery("").dnsUpstreams;
    EXPECT_EQ(withQuery("entry=1").dnsUpstreams, builtIn);

    const QString own = "tt://u:p@node?dns=1.1.1.1&dns_fallback=8.8.8.8";
    EXPECT_TRUE(Config::storeEntryDNS(own));
    EXPECT_FALSE(Config::storeEntryDNS(own));
    EXPECT_FALSE(Config::storeEntryDNS("tt://node?entry=1&dns=9.9.9.9"));
    const auto servers = [](const QString &query) {
        return Config::EntryDNS{withQuery(query).dnsUpstreams, withQuery(query).dnsFallbackUpstreams};
    };
    EXPECT_EQ(servers("entry=1"), (Config::EntryDNS{{"1.1.1.1"}, {"8.8.8.8"}}));
    EXPECT_EQ(servers("entry=1&dns=name"), (Config::EntryDNS{{"1.1.1.1"}}));
    EXPECT_EQ(servers(""), Config::EntryDNS{builtIn});

    EXPECT_TRUE(Config::storeEntryDNS("tt://u:p@node"));
    EXPECT_EQ(Config::storedEntryDNS(), std::nullopt);
}

TEST_F(TunnelConfigTest, EntryLinksAreKeptWithoutTheirCredentials)
{
    const QString bare = "tt://Node:443?a=%5b&entry=+3&entry=4#x",
                  whole = "tt://u:p%40@Node:443?a=%5b&entry=+3&entry=4#x";
    EXPECT_EQ(Config::entryNumber(bare), 3);
    EXPECT_EQ(Config::strippingEntryCredentials(whole), bare);
    EXPECT_EQ(Config::addingEntryCredentials(bare, "u", "p@"), whole);
    EXPECT_EQ(Config::addingEntryCredentials(bare, "u", ""), bare);
    EXPECT_EQ(Config::addingEntryCredentials(whole, "v", "q"), whole);
    for (const QString other : {"tt://u:p@node?entry=x", "tt://u:p@node#?entry=1", "password = \"u:p@x?entry=1\""})
        EXPECT_EQ(Config::strippingEntryCredentials(other), other);

    EXPECT_EQ(Config::addingStoredEntryCredentials(bare), bare);
    cachePersonalConfig(whole);
    EXPECT_EQ(Config::addingStoredEntryCredentials(bare), whole);
    EXPECT_EQ(Config::addingStoredEntryCredentials("tt://other?entry=3"), "tt://other?entry=3");
    VPNEntries::shared().save({.credentials = {{"v", "q"}}});
    EXPECT_EQ(Config::addingStoredEntryCredentials("tt://other?entry=3"), "tt://v:q@other?entry=3");
}

TEST_F(TunnelConfigTest, ANodeIsKnownByItsHost)
{
    EXPECT_EQ(configHash("tt://u:p@NODE.example:443?x=1"), configHash(withQuery("").tomlString()));
    EXPECT_NE(configHash("tt://u:p@node.example"), configHash("tt://u:p@other.example"));
    EXPECT_EQ(configHost("hostname = \"\""), std::nullopt);

    Program::shared().settings["ServiceAccountMarkers"] = QJsonArray{"svc"};
    EXPECT_EQ(firstConfigLine("# list\r\n\r\ntt://svc:x@a\r\n  tt://ann:x@b \r\ntt://ann:x@c"), "tt://ann:x@b");
}

TEST_F(TunnelConfigTest, TheDocumentHasTheFormThatTheEngineReads)
{
    ClientPolicy::absorb({{"zuriruLogLevel", 3.9}, {"zuriruHealthCheckTimeoutMs", 7500.7}});
    auto config = Config::parse("tt://u:%22%5C%09%01ü@node.example:443?dns=1.1.1.1").value();
    config.dnsFilterRulesToml = "dns_filter_off_codes = []\n";
    EXPECT_EQ(config.tomlString().remove(QRegularExpression("(?m)^#.*\n")), R"(loglevel = "debug"

vpn_mode = "general"

killswitch_enabled = false

post_quantum_group_enabled = false

exclusions = []

exclusions_tcp_early_ack_enabled = false

dns_upstreams = ["1.1.1.1"]

[endpoint]
name = "TAVI VPN location"
hostname = "node.example"
addresses = ["node.example:443"]
has_ipv6 = false
health_check_timeout_ms = 7500
timeout_ms = 30000
username = "u"
password = "\"\\\t\u0001ü"
client_random = ""
skip_verification = false
certificate = ""
upstream_protocol = "http2"
upstream_fallback_protocol = ""
anti_dpi = true

[listener]

[listener.tun]
included_routes = ["0.0.0.0/0", "::/0"]
excluded_routes = []
mtu_size = 1420)");

    config.dnsFallbackUpstreams = {"8.8.8.8"};
    config.exclusions = {"example.com"};
    EXPECT_TRUE(config.tomlString().contains("exclusions_tcp_early_ack_enabled = true\n"));
    EXPECT_TRUE(config.tomlString().contains("\ndns_fallback_upstreams = [\"8.8.8.8\"]\n"
                                             "dns_filter_off_codes = []\n\n[endpoint]"));
}
