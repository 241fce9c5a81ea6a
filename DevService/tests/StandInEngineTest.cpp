#include "DevService/engine/StandInEngine.h"

#include "DevService/DevService.h"
#include "Platform/testing/TestWorld.h"
#include "Platform/tls/Connection.h"
#include "Platform/tunnel/TunnelEngine.h"
#include "TAVICore/connection/VPNConfigAPI.h"
#include "TAVICore/tunnel/TrustZuriruConfig.h"

#include <gtest/gtest.h>

namespace {

class StandInEngineTest : public testing::Test {
protected:
    // The document goes in twice, to be started and as what the profile holds, because the engine
    // compares the two. The callback has its own copy, since it can be asked again after this
    // call, as the bare start in the rejection test shows.
    Task<> raise(const QString &document)
    {
        return engine.start(document, [=] { return QMap<QString, QString>{{"config", document}}; });
    }
    /// Empty when the tunnel rose; it is stopped again.
    QString failureOf(const QString &document)
    {
        try {
            await(raise(document));
            await(engine.stop());
            return {};
        } catch (const VPNError &error) {
            return TunnelEngine::isRejection(error) ? "rejected: " + error.text : error.text;
        }
    }
    /// Turns the clock until a beat has gone to the node and back.
    void beatUntil(const std::function<bool()> &condition)
    {
        // At least one beat passes before the condition is first looked at.
        waitUntil([&] {
            world.advance(StandInEngine::beat);
            return condition();
        });
    }
    static bool isAlive() { return await(api::vpnAlive()).viaZuriru == true; }

    // The engine keeps a pointer to `standIn`, which must therefore be declared before it. The
    // configuration comes after the service that makes its link.
    TestWorld world;
    DevService service;
    StandInEngine standIn;
    TunnelEngine engine{&standIn};
    TrustZuriruConfig config =
        *TrustZuriruConfig::parse(service.configLink(service.accounts.ofDevice("pc"), service.catalogue.entryFor("")));
    const QByteArray query = QByteArray::fromHex("0013 abcd 0100 0001 0000 0000 0000 016100 0001 0001");
};

} // namespace

TEST_F(StandInEngineTest, RisesReportsAndAnswersUntilItFallsSilentOrFails)
{
    QStringList lines;
    bool gaveUp = false;
    const auto logging = engine.observeLog([&](auto, const QString &line) { lines << line; });
    const auto givingUp = engine.observeGivingUp([&](const auto &) { gaveUp = true; });
    EXPECT_FALSE(isAlive());
    config.logLevel = TrustZuriruConfig::LogLevel::debug;
    await(raise(config.tomlString()));
    EXPECT_TRUE(lines.value(0).startsWith("Selected endpoint: tls://nl-ams.localhost (127.0.0.1:"));
    EXPECT_TRUE(isAlive());
    // No connection has been opened through the tunnel yet, so the beats alone have to account for
    // these bytes.
    beatUntil([&] { return engine.traffic().receivedBytes > 8192; });

    const auto answered = await(engine.connect("8.8.8.8", 53));
    await(answered->send(query));
    // Skips the first two bytes and compares the next three: the `abcd` of the query has to come
    // back, followed by 81.
    EXPECT_EQ(await(answered->receive()).mid(2, 3).toHex(), "abcd81");

    service.troubles = {{.engine = EngineTrouble::silent}};
    EXPECT_FALSE(isAlive());
    const auto sent = engine.traffic().sentBytes;
    // Answers that were under way when the node fell silent may still arrive. Letting 4096 more
    // bytes go out first makes the count taken below a steady one.
    beatUntil([&] { return engine.traffic().sentBytes > sent + 4096; });
    const auto received = engine.traffic().receivedBytes;
    await(answered->send(query));
    // Started but not awaited, since no answer is expected and waiting for it would hold up the
    // test.
    const auto answer = start(answered->receive());
    // Counted from the same `sent` as before, so the threshold lies 12288 bytes beyond the first
    // one. In all that time nothing may be received.
    beatUntil([&] { return engine.traffic().sentBytes > sent + 16384; });
    EXPECT_EQ(engine.traffic().receivedBytes, received);
    EXPECT_FALSE(answer.isDone());

    service.troubles = {{.engine = EngineTrouble::fail}};
    beatUntil([&] { return gaveUp; });
    waitUntil([&] { return service.tunnels().isEmpty(); });
}

TEST_F(StandInEngineTest, RejectsWhatIsNotExactlyADocument)
{
    const auto good = config.tomlString();
    // Each row gives a text in the good document, its replacement, and a word the rejection must
    // contain. Turning `anti_dpi = true` into `anti_dpi = 1`, for example, has to be refused with
    // a mention of anti_dpi. The last two rows break the syntax itself, by a string that ends
    // early and by a repeated key.
    for (const auto &[from, to, named] : std::initializer_list<std::array<const char *, 3>>{
             {"vpn_mode = ", "extra = 1\nvpn_mode = ", "extra"},
             {"mtu_size = ", "bound_if = 'x'\nmtu_size = ", "bound_if"},
             {"\nname = ", "\n# ", "name"},
             {"anti_dpi = true", "anti_dpi = 1", "anti_dpi"},
             {"\"127.0.0.1:", "\"localhost:", "addresses"},
             {"0.0.0.0/0", "everything", "included_routes"},
             {"password = \"", "password = \"\"", "no TOML"},
             {"has_ipv6 = ", "has_ipv6 = true\nhas_ipv6 = ", "no TOML"}}) {
        // If a text is no longer found in the document, nothing is replaced, the tunnel rises and
        // the empty result fails the row.
        const auto failure = failureOf(QString(good).replace(from, to));
        EXPECT_TRUE(failure.startsWith("rejected") && failure.contains(named)) << to << qPrintable(failure);
    }
    config.dnsFallbackUpstreams = {"tls://dns.example"};
    config.dnsFilterRulesToml = "dns_filter_off_codes = [\"ads:12\"]\n"
                                "dns_filter_exceptions = [{domain = \"a.example\", ads = true, trackers = false}]\n";
    EXPECT_EQ(failureOf(config.tomlString()), "");
    // Started without a profile of its own, the engine still compares with that of the last raise,
    // whose document had the added DNS settings.
    EXPECT_THROW(await(engine.start(good)), VPNError) << "the profile holds another";
    // Here the document is good and the node refuses, which has to count as a rejection as well.
    service.troubles = {{.engine = EngineTrouble::reject}};
    EXPECT_TRUE(failureOf(good).startsWith("rejected"));
}

TEST_F(StandInEngineTest, ChecksTheNodeAsTheDocumentSaysAndIsCheckedByIt)
{
    // Changes a copy, so no case affects the next one.
    const auto with = [&](const std::function<void(TrustZuriruConfig::EndpointConfig &)> &change) {
        auto changed = config;
        change(changed.endpoint);
        return failureOf(changed.tomlString());
    };
    // A dead address in front is passed over for the next one. When it is the only address, its
    // error is the result.
    EXPECT_EQ(with([](auto &node) { node.addresses.prepend("127.0.0.1:9"); }), "");
    EXPECT_EQ(with([](auto &node) { node.addresses = QStringList{"127.0.0.1:9"}; }), "Connection refused");
    EXPECT_TRUE(with([](auto &node) { node.password += 'x'; }).contains("unauthorized"));
    EXPECT_TRUE(with([](auto &node) { node.hostname = "other.example"; }).startsWith("TLS"));
    const auto strangers = QString::fromLatin1(TestAuthority().certificate().toPem());
    EXPECT_TRUE(with([&](auto &node) { node.certificate = strangers; }).startsWith("TLS"));
    // Changes the shared configuration, so the checks stay off until the end of the test. The host
    // name that failed above must now be accepted.
    config.endpoint.skipVerification = true;
    EXPECT_EQ(with([](auto &node) { node.hostname = "other.example"; }), "");

    service.troubles = {{.host = "nl-ams.localhost", .engine = EngineTrouble::fail}};
    EXPECT_TRUE(failureOf(config.tomlString()).contains("refused"));
    // Only the host name differs from the refused attempt, the addresses are the same: the trouble
    // follows the name.
    EXPECT_EQ(with([](auto &node) { node.hostname = "de-fra.localhost"; }), "");
}
