#include "DevService/testing/LiveWorld.h"
#include "Platform/defaults/Defaults.h"
#include "Platform/json/Json.h"
#include "Platform/testing/TestVPN.h"
#include "TAVICore/account/AccountMessages.h"
#include "TAVICore/account/SignInAPI.h"
#include "TAVICore/api/APIClient.h"
#include "TAVICore/brand/AppGroup.h"
#include "TAVICore/catalogue/VPNEntries.h"
#include "TAVICore/configurations/SubscriptionStore.h"
#include "TAVICore/credentials/SharedAuthKeychain.h"
#include "TAVIONE/connection/profile/TunnelProfile.h"
#include "TAVIONE/diagnosis/ConnectionDiagnostics.h"
#include "TAVIONE/diagnosis/ConnectionDiagnosticsModel.h"
#include "TAVIONE/diagnosis/DiagnosisChecks.h"
#include "TAVIONE/tests/ConnectionTest.h"

namespace {

ConnectionDiagnostics &diagnosis()
{
    return ConnectionDiagnostics::shared();
}

/// The names of the report's checks that have failed, or those that were skipped.
QString inReport(bool skipped)
{
    QStringList names;
    for (const auto &probe : diagnosis().report().value().probes) {
        if (!probe.ok && probe.skipped.has_value() == skipped)
            names << probe.name;
    }
    return names.join(' ');
}

class DiagnosisTest : public ConnectionTest {
protected:
    DiagnosisTest()
    {
        while (!DiagnosisChecks::proxyVariable().isEmpty())
            qunsetenv(qPrintable(DiagnosisChecks::proxyVariable()));
        plain.listen(QHostAddress::LocalHost);
        QObject::connect(&plain, &QTcpServer::newConnection, [this] {
            plain.nextPendingConnection()->write("HTTP/1.1 302 Found\r\nLocation: " + redirect + "\r\n\r\n");
        });
        DiagnosisChecks::plainPort = plain.serverPort();
        AppGroup::defaults().set("vpnBackendDirectIP", "127.0.0.2");
        useNode(service.catalogue.entryFor("nl-ams"));
        vpn();
    }

    void useNode(const VPNEntry &entry)
    {
        auto &store = SubscriptionStore::shared();
        const auto own = store.getProtectedSubscription();
        store.storeConfigs(own ? *own : store.addSubscription("https://localhost/own", "Own", true, false),
                           {service.configLink({.configToken = "token"}, entry)});
    }
    void awaitEnd()
    {
        ASSERT_TRUE(passUntil([] { return !diagnosis().state->isRunning; }, 300s));
    }
    QString failures()
    {
        diagnosis().run();
        awaitEnd();
        return inReport(false);
    }

    /// The service's host without TLS.
    QTcpServer plain;
    QByteArray redirect = "https://localhost/";
};

} // namespace

TEST_F(DiagnosisTest, ReportsASoundConnectionWithWhatThePersonSaid)
{
    ConnectionDiagnosticsModel screen;
    screen.toggleReason("sites");
    screen.toggleReason("slow");
    screen.setComment(" " + QString("😀").repeated(600));
    EXPECT_EQ(screen.comment(), " " + QString("😀").repeated(499));

    EXPECT_EQ(failures(), "");
    EXPECT_EQ(inReport(true), "ipv6 zuriru");
    EXPECT_EQ(screen.progressText(), "13/13");
    EXPECT_EQ(screen.code(), "K7Q-42M");
    EXPECT_TRUE(screen.checks().isEmpty());

    const auto &report = *diagnosis().report();
    EXPECT_EQ(report.userReason, "slow");
    EXPECT_EQ(report.userComment, QString("😀").repeated(499));
    EXPECT_EQ(report.zuriru.nodeSource, "profile");
    QStringList unreached;
    for (const auto &probe : report.probesV2) {
        if (probe.ok != true)
            unreached << probe.id + " " + probe.targetId.value_or(QString());
    }
    EXPECT_EQ(unreached.join(", "), "loc_tcp pl-waw, loc_tls pl-waw");
    EXPECT_EQ(report.probesV2.last().bytes, 100'000);

    screen.toggleReason("slow");
    EXPECT_EQ(screen.reason(), "");
}

TEST_F(DiagnosisTest, EachTroubleOfTheServiceFailsItsChecks)
{
    const QString path = "/subscription/plans";
    const std::pair<Trouble, QString> cases[] = {
        {{.path = path, .silent = true}, "https_backend https_backend_direct"},
        {{.host = "localhost", .path = path, .delay = 6}, "https_backend"},
        {{.host = "127.0.0.2", .path = path, .cutAfter = 1}, "https_backend_direct"},
        {{.path = path, .status = 503}, "https_backend https_backend_direct"},
    };
    for (const auto &[trouble, failed] : cases) {
        service.troubles = {trouble, {.path = "/diagnostics/targets", .status = 503}};
        EXPECT_EQ(failures(), failed);
        EXPECT_EQ(inReport(true), "ipv6 locations zuriru");
        EXPECT_EQ(diagnosis().report()->net.v2Targets, "http_503");
    }
}

TEST_F(DiagnosisTest, TroublesOfNodeAndNetworkFailTheirChecks)
{
    auto node = service.catalogue.entryFor("nl-ams");
    node.name = "another.example";
    useNode(node);
    EXPECT_EQ(failures(), "tls_node");

    useNode(service.catalogue.entryFor(Catalogue::dead));
    EXPECT_EQ(failures(), "tcp_node tls_node udp_node");

    node.addresses = {"unknown.example:443"};
    useNode(node);
    redirect = "http://portal.example/login";
    qputenv("https_proxy", "http://ann:secret@proxy.example");
    EXPECT_EQ(failures(), "dns_node tcp_node tls_node udp_node captive proxy");
    qunsetenv("https_proxy");
    EXPECT_FALSE(encode(*diagnosis().report()).contains("secret"));

    setNetwork(false);
    EXPECT_TRUE(failures().startsWith("network https_backend"));
    EXPECT_EQ(diagnosis().state->verdictKey, "diag_verdict_network");
}

TEST_F(DiagnosisTest, WithTheTunnelUpItIsAskedInPlaceOfTheNodes)
{
    SubscriptionStore::shared().clearAllForCacheReset();
    ASSERT_TRUE(connect());
    EXPECT_EQ(failures(), "zuriru");

    world.vpn.onMessage = [](QByteArray) -> Task<std::optional<QByteArray>> { co_return "pong"; };
    EXPECT_EQ(failures(), "");
    EXPECT_EQ(inReport(true), "dns_node tcp_node tls_node udp_node ipv6 locations");
    EXPECT_EQ(diagnosis().report()->zuriru.state, "connected");
}

TEST_F(DiagnosisTest, AReportThatWasNotFiledIsSentAgainAsItWas)
{
    ConnectionDiagnosticsModel screen;
    screen.setComment("first");
    // Answers "success": false.
    service.troubles = {{.path = "/diagnostics", .status = 200}};
    failures();
    EXPECT_TRUE(screen.isUnsent());
    EXPECT_EQ(screen.code(), SharedAuthKeychain::getOrCreateDeviceId().right(8).toUpper());
    EXPECT_EQ(screen.checks().size(), 13);

    service.troubles.clear();
    screen.setComment("second");
    const int checked = service.asked("/subscription/plans");
    for (int press = 0; press < 2; ++press) {
        screen.retryUpload();
        screen.retryUpload();
        awaitEnd();
    }
    EXPECT_EQ(screen.code(), "K7Q-42M");
    EXPECT_EQ(diagnosis().report()->userComment, "first");
    EXPECT_EQ(service.asked("/diagnostics"), 2);
    EXPECT_EQ(service.asked("/subscription/plans"), checked);
}

TEST_F(DiagnosisTest, EndsUnsentWithTheAccount)
{
    diagnosis().setUserComment("private");
    diagnosis().run();
    pass(2s);
    ASSERT_TRUE(diagnosis().state->isRunning);
    post(UserDidLogout{});
    pass(30s, 1s);
    diagnosis().retryUpload();
    pass(1s);

    EXPECT_EQ(service.asked("/diagnostics"), 0);
    EXPECT_FALSE(diagnosis().state->isRunning);
    EXPECT_TRUE(diagnosis().state->probes.isEmpty());
    EXPECT_EQ(diagnosis().state->userComment, "");
}

class LiveDiagnosisTest : public testing::TestWithParam<EngineTrouble> {};
INSTANTIATE_TEST_SUITE_P(, LiveDiagnosisTest,
                         testing::Values(EngineTrouble::fail, EngineTrouble::silent, EngineTrouble::reject,
                                         EngineTrouble::die));

TEST_P(LiveDiagnosisTest, EachTroubleOfTheEngineFailsTheTunnelsCheck)
{
    LiveWorld world;
    world.service.catalogue.entries.entries.resize(1);
    world.service.troubles = {{.engine = GetParam()}};
    SharedAuthKeychain::setAppPrefix("com.tavione.vpn");
    VPNEntries::shared().enabled = true;
    APIClient::shared().saveAuthToken(await(api::authWithDevice("0B7F3E52-51C6-4E0D", "PC", "macos")).token);
    auto &vpn = VPNManager::shared();
    vpn.explainer().install({[]() -> Task<> { co_return; }});
    start(vpn.connect());
    ASSERT_TRUE(waitUntil([&] {
        return GetParam() == EngineTrouble::silent ? vpn.profile().tunnelStatus() == TunnelStatus::connected
                                                   : vpn.connectGaveUp.get();
    }));

    diagnosis().run();
    ASSERT_TRUE(waitUntil([] { return !diagnosis().state->isRunning; }));
    EXPECT_TRUE(inReport(false).endsWith("zuriru")) << qPrintable(inReport(true));
}
