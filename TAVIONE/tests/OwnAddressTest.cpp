// What panel and requests say of the person's own address, in the application as it is launched.

#include "Platform/testing/TestServer.h"
#include "TAVICore/network/ClientPublicIP.h"
#include "TAVIONE/shell/AppMessages.h"
#include "TAVIONE/tests/StoryStage.h"

namespace {

class OwnAddress : public StoryStage {
protected:
    /// Opens the panel, and lets time pass until it says this.
    bool panelSays(const QString &text)
    {
        const Hands panel(windows.panel());
        return passUntil([&] { return panel.sees(text); }, 20s);
    }
};

} // namespace

TEST_F(OwnAddress, IsFoundAtLaunchAndAgainOnlyOutsideOfTheTunnel)
{
    haveRunBefore();
    launch();
    EXPECT_TRUE(passUntil([&] { return ClientPublicIP::cachedSnapshot() == service.callersAddress; }));

    ASSERT_TRUE(connect());
    ClientPublicIP::removeCachedSnapshot();
    world.clock.jump(1h);
    post(AppDidBecomeActive{});
    pass(3s);
    EXPECT_FALSE(ClientPublicIP::cachedSnapshot());

    vpn().disconnect(true);
    EXPECT_TRUE(passUntil([] { return ClientPublicIP::cachedSnapshot().has_value(); }));
}

TEST_F(OwnAddress, IsNeverTheExitOfATunnelThatALaunchFinds)
{
    haveRunBefore();
    serviceIs = Service::blocked;
    layTroubles();
    launch();
    ASSERT_TRUE(connect());
    pass(1min, 1s);
    application.reset();
    launch();
    EXPECT_TRUE(panelSays("192.88.99.100"));
    windows.closePanel();
    vpn().disconnect(true);
    pass(10s);
    EXPECT_TRUE(panelSays(localized("real_ip_unknown_yet")));
}

TEST_F(OwnAddress, FollowsAChangeOfTheNetworkWhereOthersTellThePlace)
{
    TestServer places(service.authority.issue({"localhost"}));
    places.answer = [](const Request &request) {
        return TestAnswer{
            .body = printJson(QJsonObject{
                {"ip", request.url.section('/', 1, 1)}, {"city", "Utrecht"}, {"latitude", 52.1}, {"longitude", 5.1}})};
    };
    Program::shared().settings["GeoHosts"] = QJsonArray{QUrl(places.url("")).authority()};
    haveRunBefore();
    launch();
    EXPECT_TRUE(panelSays("192.88.99.7"));
    windows.closePanel();

    service.callersAddress = "192.88.99.8";
    pass(1min, 1s);
    EXPECT_TRUE(panelSays("192.88.99.8"));
    EXPECT_EQ(ClientPublicIP::cachedSnapshot(), "192.88.99.8");
    windows.closePanel();

    // Only the service sees the device there, since the others are asked for the older kind of address.
    service.callersAddress = "2a00::8";
    pass(1min, 1s);
    EXPECT_TRUE(panelSays("2a00::8"));
    EXPECT_FALSE(ClientPublicIP::cachedSnapshot());
}
