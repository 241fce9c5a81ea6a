// The widget's program, the VPN service and the extension as real processes.

#include "DevService/testing/LiveWorld.h"
#include "Platform/vpn/VPNClient.h"
#include "StatusWidget/timeline/VPNTimeline.h"
#include "TAVICore/account/SignInAPI.h"
#include "TAVICore/api/APIClient.h"
#include "TAVICore/credentials/SharedAuthKeychain.h"
#include "TAVIONE/connection/VPNManager.h"

#include <gtest/gtest.h>

/// Runs the launcher's action, without a display, and gives its exit code.
static int setTunnel(const QString &word)
{
    auto environment = QProcessEnvironment::systemEnvironment();
    for (const auto *variable : {"DISPLAY", "WAYLAND_DISPLAY", "QT_QPA_PLATFORM"})
        environment.remove(variable);
    QProcess widget;
    widget.setProcessEnvironment(environment);
    widget.start(QCoreApplication::applicationDirPath() + "/StatusWidget", {"--set", word});
    waitUntil([&] { return widget.state() == QProcess::NotRunning; });
    return widget.exitStatus() == QProcess::NormalExit ? widget.exitCode() : -1;
}

TEST(LiveWidgetTest, SwitchesTheTunnelWithoutTheApplicationAndBothShowTheSame)
{
    LiveWorld world;
    SharedAuthKeychain::setAppPrefix("com.tavione.vpn");
    APIClient::shared().saveAuthToken(await(api::authWithDevice("pc", "PC", "macos")).token);
    VPNWidgetSnapshot{.fetchedAt = Clock::shared().date()}.save();
    EXPECT_EQ(setTunnel("on"), 1) << "there is no profile";
    EXPECT_EQ(setTunnel("up"), 2);

    await(VPNClient::shared().save(liveProfile(world.service)));
    const auto &widget = VPNTimeline::shared();
    ASSERT_EQ(setTunnel("on"), 0);
    EXPECT_EQ(world.service.tunnels().size(), 1);

    const auto &application = VPNManager::shared();
    EXPECT_TRUE(waitUntil([&] {
        return application.displayStatus() == VPNStatus::connected && widget.state() == WidgetState::connected;
    }));

    ASSERT_EQ(setTunnel("off"), 0);
    EXPECT_TRUE(waitUntil([&] {
        return application.displayStatus() == VPNStatus::disconnected && widget.state() == WidgetState::disconnected
            && world.service.tunnels().isEmpty();
    }));
}
