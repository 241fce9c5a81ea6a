// The widget's program, the VPN service and the extension as real processes.

#include "DevService/testing/LiveWorld.h"
#include "Platform/desktop/SingleInstance.h"
#include "Platform/process/Program.h"
#include "Platform/texts/Texts.h"
#include "Platform/vpn/VPNClient.h"
#include "StatusWidget/timeline/VPNTimeline.h"
#include "TAVICore/account/SignInAPI.h"
#include "TAVICore/api/APIClient.h"
#include "TAVICore/credentials/SharedAuthKeychain.h"
#include "TAVIONE/connection/VPNManager.h"
#include "TAVIWidgetCore/snapshot/WidgetLabels.h"

#include <gtest/gtest.h>

#include <QtDBus>

/// Runs the launcher's action, without a display, and gives its exit code.
static int setTunnel(const QString &word, const std::function<void()> &meanwhile = [] {})
{
    auto environment = QProcessEnvironment::systemEnvironment();
    for (const auto *variable : {"DISPLAY", "WAYLAND_DISPLAY", "QT_QPA_PLATFORM"})
        environment.remove(variable);
    QProcess widget;
    widget.setProcessEnvironment(environment);
    widget.start(QCoreApplication::applicationDirPath() + "/StatusWidget", {"--set", word});
    meanwhile();
    waitUntil([&] { return widget.state() == QProcess::NotRunning; });
    return widget.exitStatus() == QProcess::NormalExit ? widget.exitCode() : -1;
}

/// A desktop that takes notifications.
class NotificationService : public QDBusVirtualObject {
public:
    explicit NotificationService(QDBusConnection bus) : bus_(std::move(bus))
    {
        bus_.registerVirtualObject("/org/freedesktop/Notifications", this);
        bus_.registerService("org.freedesktop.Notifications");
    }
    ~NotificationService() override { bus_.unregisterService("org.freedesktop.Notifications"); }

    QStringList titles;
    /// Of the latest notification.
    QString sender;
    bool isSenderThere() const { return bus_.interface()->isServiceRegistered(sender); }

    QString introspect(const QString &) const override { return {}; }
    bool handleMessage(const QDBusMessage &call, const QDBusConnection &bus) override
    {
        if (call.member() != "Notify")
            return bus.send(call.createReply(QVariant(QStringList{"body"})));
        titles << call.arguments().value(3).toString();
        sender = call.service();
        return bus.send(call.createReply(uint(titles.size())));
    }

private:
    QDBusConnection bus_;
};

TEST(LiveWidgetTest, TheLaunchersFailedConnectIsToldUnlessTheApplicationTells)
{
    LiveWorld world;
    NotificationService desktop(LiveWorld::bus());
    setWidgetLanguageCode("de");
    {
        const SingleInstance application(Program::builtIn()["name"].toString());
        EXPECT_EQ(setTunnel("on"), 1);
    }
    EXPECT_EQ(setTunnel("on"), 1);
    ASSERT_TRUE(waitUntil([&] { return !desktop.titles.isEmpty(); }));
    Texts::shared().language = "de";
    EXPECT_EQ(desktop.titles, QStringList{localized("bg_reconnect_failed_title")});
    EXPECT_TRUE(desktop.isSenderThere());

    VPNWidgetSnapshot{.fetchedAt = Clock::shared().date()}.save();
    await(VPNClient::shared().save(liveProfile(world.service)));
    EXPECT_EQ(setTunnel("on"), 0);
    EXPECT_TRUE(waitUntil([&] { return !desktop.isSenderThere(); })) << "it is no longer true";
    EXPECT_EQ(desktop.titles.size(), 1);
}

TEST(LiveWidgetTest, AConnectSurvivesTheDeathOfAProcessAsTheTunnelRises)
{
    LiveWorld world;
    VPNWidgetSnapshot{.fetchedAt = Clock::shared().date()}.save();
    const auto &tunnel = VPNClient::shared().connection(await(VPNClient::shared().save(liveProfile(world.service))));
    for (const auto kill : {&LiveWorld::killExtension, &LiveWorld::killVPNService}) {
        const auto killIt = [&] {
            waitUntil([&] { return tunnel.status == TunnelStatus::connecting && world.extensionId(); });
            (world.*kill)();
        };
        EXPECT_EQ(setTunnel("on", killIt), 0);
        EXPECT_EQ(world.service.tunnels().size(), 1);
        EXPECT_EQ(setTunnel("off"), 0);
    }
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
