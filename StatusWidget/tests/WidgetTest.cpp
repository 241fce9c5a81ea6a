#include "DevService/DevService.h"
#include "Platform/defaults/Defaults.h"
#include "Platform/desktop/SingleInstance.h"
#include "Platform/process/Program.h"
#include "Platform/testing/FullDisk.h"
#include "Platform/testing/RecordedLog.h"
#include "Platform/testing/TestNotifications.h"
#include "Platform/testing/TestVPN.h"
#include "Platform/texts/Texts.h"
#include "Platform/values/Messages.h"
#include "StatusWidget/control/FailureNotice.h"
#include "StatusWidget/control/TunnelSwitch.h"
#include "StatusWidget/timeline/VPNTimeline.h"
#include "StatusWidget/views/VPNWidgetModel.h"
#include "StatusWidget/views/WidgetWindow.h"
#include "TAVICore/brand/AppGroup.h"
#include "TAVICore/brand/ServiceAccount.h"
#include "TAVICore/tunnel/DesiredState.h"
#include "TAVICore/tunnel/ServiceChannel.h"
#include "TAVICore/tunnel/TunnelConfigFile.h"
#include "TAVICore/tunnel/TunnelRecords.h"
#include "TAVIUIKit/UIKit.h"
#include "TAVIUIKit/testing/Hands.h"
#include "TAVIWidgetCore/lookup/GeoProvider.h"
#include "TAVIWidgetCore/snapshot/WidgetLabels.h"

#include "Platform/testing/TestWorld.h"
#include <QApplication>
#include <QStyleHints>
#include <QTest>

namespace {

class Widget : public testing::Test {
protected:
    /// Leaves everything as the application does for a signed-in person.
    Widget()
    {
        GeoProvider::allow();
        world.vpn.add({.name = "TaviLink", .provider = "com.tavione.vpn.zuriru"});
        VPNWidgetSnapshot{false, GeoResult{.ipv4 = "8.8.8.8", .fetchedAt = now(), .providerID = "p"}, now()}.save();
    }

    static QDateTime now() { return Clock::shared().date(); }
    static VPNWidgetSnapshot stored() { return VPNWidgetSnapshot::load().value(); }
    static VPNTimeline &timeline()
    {
        VPNTimeline::shared();
        settle();
        return VPNTimeline::shared();
    }
    /// How many lookups run when this much time passes.
    int lookupsIn(Seconds time)
    {
        const int before = service.asked("/dev/geoip");
        world.advance(time);
        waitUntil([] { return !timeline().isLookingUp(); });
        return service.asked("/dev/geoip") - before;
    }
    void announce(const VPNWidgetSnapshot &snapshot)
    {
        snapshot.save();
        bool isHeard = false;
        const QObject listener;
        QObject::connect(&timeline(), &VPNTimeline::changed, &listener, [&] { isHeard = true; });
        reloadAllTimelines();
        waitUntil([&] { return isHeard; });
    }

    const RecordedLog log;
    TestWorld world;
    DevService service;
};

TEST_F(Widget, SwitchDeclaresTheWishAndTellsTheState)
{
    world.vpn.holdsStarts = true;
    world.vpn.onStart = [](TestVPN::Start) -> Task<> {
        EXPECT_EQ(DesiredState::get(), true) << "the extension would refuse";
        co_return;
    };
    DesiredState::setSwitchedOff(true);
    EXPECT_EQ(await(TunnelSwitch::set(true)), TunnelSwitch::accepted);
    EXPECT_EQ(timeline().state(), WidgetState::connecting);
    EXPECT_TRUE(stored().geo);
    EXPECT_FALSE(DesiredState::isSwitchedOff());
    EXPECT_EQ(DesiredState::setter(), "widget");

    EXPECT_EQ(await(TunnelSwitch::set(true)), TunnelSwitch::unchanged);
    EXPECT_TRUE(await(TunnelSwitch::setAndWait(false)));
    EXPECT_EQ(world.vpn.status(), TunnelStatus::disconnected);
    EXPECT_EQ(stored(), (VPNWidgetSnapshot{.fetchedAt = now()}));
    EXPECT_TRUE(DesiredState::isSwitchedOff());
    EXPECT_EQ(DesiredState::get(), false);

    DesiredState::set(true, "app");
    EXPECT_TRUE(await(TunnelSwitch::setAndWait(false)));
    EXPECT_EQ(DesiredState::get(), false) << "a tunnel that is only down for now would come back";
}

TEST_F(Widget, SwitchHoldsOnAFullDiskWhereOthersReadAnOlderWish)
{
    auto profile = world.vpn.profiles().first();
    profile.isOnDemandEnabled = true;
    await(VPNClient::shared().save(profile));
    settle();
    const FullDisk full;
    World::shared<DefaultsSuites>().isRefused = true;
    EXPECT_TRUE(await(TunnelSwitch::setAndWait(false)));
    world.advance(120s);
    EXPECT_EQ(world.vpn.status(), TunnelStatus::disconnected);

    EXPECT_TRUE(await(TunnelSwitch::setAndWait(true)));
    AppGroup::defaults().set(DesiredState::key, false);
    EXPECT_EQ(DesiredState::get(), true) << "whatever the defaults still hold";
}

TEST_F(Widget, WhatItRaisesComesBackByItselfAsTheApplicationsSwitchSaysUntilItIsSwitchedOff)
{
    service.lendServiceAccount();
    const auto isBackAfterACrash = [this] {
        EXPECT_TRUE(await(TunnelSwitch::setAndWait(true)));
        world.vpn.killExtension();
        world.advance(5s);
        EXPECT_EQ(OnDemandArmed::stored(), world.vpn.profiles().first().isOnDemandEnabled);
        return world.vpn.status() == TunnelStatus::connected;
    };
    EXPECT_TRUE(isBackAfterACrash());
    world.network.path = NetworkPath();
    world.vpn.killExtension();
    EXPECT_TRUE(await(TunnelSwitch::setAndWait(false)));
    world.network.path = TestNetwork().path.get();
    EXPECT_FALSE(world.vpn.profiles().first().isOnDemandEnabled);

    ReconnectSwitch::note(false);
    EXPECT_FALSE(isBackAfterACrash());
    ReconnectSwitch::note(true);
    TunnelConfigFile::write(builtInServiceChannelConfig());
    EXPECT_FALSE(isBackAfterACrash()) << "the service channel never does";
}

TEST_F(Widget, SwitchSaysWhenTheTunnelDoesNotRise)
{
    world.vpn.failingStarts = {VPNError("ZuriruExt", 1, "No node")};
    EXPECT_FALSE(await(TunnelSwitch::setAndWait(true)));

    world.vpn.failingCalls["start"] = VPNError(VPNError::configurationDisabled, "Disabled");
    EXPECT_FALSE(await(TunnelSwitch::setAndWait(true)));
    EXPECT_EQ(stateOf(stored()), WidgetState::disconnected);

    world.vpn.failingCalls = {{"loadAll", VPNError(VPNError::serviceUnavailable, "Gone")}};
    EXPECT_FALSE(await(TunnelSwitch::setAndWait(true)));
    world.vpn.failingCalls.clear();
    const auto &notifications = TestNotifications::shared();
    const auto oldNotice = start(FailureNotice::show());
    settle();
    world.clock.advance(2h);
    settle();
    ASSERT_TRUE(oldNotice.isDone());
    const auto clickedNotice = start(FailureNotice::show());
    settle();
    post(NotificationClicked());
    settle();
    ASSERT_TRUE(clickedNotice.isDone());
    const auto notice = start(FailureNotice::show());
    settle();
    ASSERT_EQ(notifications.shown.size(), 3);
    EXPECT_EQ(notifications.withdrawn, QStringList());
    EXPECT_TRUE(await(TunnelSwitch::setAndWait(true)));
    EXPECT_EQ(notifications.withdrawn, QStringList{notifications.shown[0].id}) << "the VPN is on";
}

TEST_F(Widget, AStartSurvivesTheDeathOfAProcessOnceUnlessTheApplicationRunsOrThePersonSwitchesOff)
{
    const auto begin = [this] {
        world.vpn.holdsStarts = true;
        const auto starting = start(TunnelSwitch::setAndWait(true));
        settle();
        EXPECT_EQ(world.vpn.status(), TunnelStatus::connecting);
        return starting;
    };
    const auto isUpAfter = [&](void (TestVPN::*kill)()) {
        const auto starting = begin();
        world.vpn.holdsStarts = false;
        (world.vpn.*kill)();
        waitUntil([&] { return starting.isDone(); });
        const bool isUp = starting.result();
        EXPECT_EQ(world.vpn.status() == TunnelStatus::connected, isUp);
        await(TunnelSwitch::setAndWait(false));
        return isUp;
    };
    EXPECT_TRUE(isUpAfter(&TestVPN::killExtension));
    EXPECT_TRUE(isUpAfter(&TestVPN::killService));

    auto starting = begin();
    world.vpn.killExtension();
    settle();
    world.vpn.killExtension();
    settle();
    EXPECT_FALSE(starting.result());
    starting = begin();
    DesiredState::set(false, "app");
    world.vpn.killExtension();
    settle();
    EXPECT_FALSE(starting.result());

    const SingleInstance application(Program::builtIn()["name"].toString());
    EXPECT_FALSE(isUpAfter(&TestVPN::killExtension)) << "the application sees to it";
}

TEST_F(Widget, AStartSurvivesTheDeathOfTheVPNServiceBeforeTheArmingToo)
{
    world.vpn.failingCalls["save"] = {VPNError::serviceUnavailable, "The VPN service has ended"};
    const auto starting = start(TunnelSwitch::setAndWait(true));
    settle();
    world.vpn.failingCalls.clear();
    world.vpn.killService();
    world.advance(2s);
    settle();
    EXPECT_TRUE(starting.isDone() && starting.result());
    EXPECT_EQ(world.vpn.status(), TunnelStatus::connected);
    EXPECT_TRUE(world.vpn.profiles().first().isOnDemandEnabled);
}

TEST_F(Widget, AChannelThatCarriesOnlyTheServiceIsNotShownAsOn)
{
    service.lendServiceAccount();
    TunnelConfigFile::write(builtInServiceChannelConfig(), {"192.0.2.1/32"});
    world.vpn.raise();
    EXPECT_EQ(timeline().state(), WidgetState::connecting);
    TunnelConfigFile::write(builtInServiceChannelConfig());
    EXPECT_EQ(timeline().state(), WidgetState::connected);
}

TEST_F(Widget, AStartIsNeverTheServiceChannels)
{
    Program::shared().settings["ServiceAccount"] = "channel:secret";
    Program::shared().settings["ServiceAccountMarkers"] = QJsonArray{"channel"};
    const QString personal = "tt://robin:pass@node.example:443";
    cachePersonalConfig(personal);
    TunnelConfigFile::write("tt://channel:secret@node.example:443");
    await(TunnelSwitch::set(false));
    EXPECT_NE(appGroupZuriruConfig(), personal) << "nothing was switched";
    await(TunnelSwitch::set(true));
    EXPECT_EQ(appGroupZuriruConfig(), personal);
}

TEST_F(Widget, FollowsTheTunnelAndLooksThePlaceUpSoonAfter)
{
    timeline();
    EXPECT_EQ(lookupsIn(1s), 0);
    world.vpn.raise();
    EXPECT_EQ(timeline().state(), WidgetState::connected);
    EXPECT_TRUE(stored().isVPNConnected);
    EXPECT_EQ(lookupsIn(2.9s), 0);
    EXPECT_EQ(lookupsIn(0.1s), 1);
    EXPECT_EQ(stored().geo->city, "Amsterdam");
    EXPECT_TRUE(stored().isVPNConnected) << "the address is none of the service's";

    world.vpn.killExtension();
    EXPECT_EQ(timeline().state(), WidgetState::disconnected);
    EXPECT_FALSE(stored().isVPNConnected);
    service.troubles = {{.path = "/dev/geoip", .status = 500}};
    EXPECT_EQ(lookupsIn(3s), 1);
    EXPECT_FALSE(timeline().geo()) << "the exit's place is not the person's";
}

TEST_F(Widget, TheApplicationsConnectOutlastsATunnelThatRisesWithoutTrafficAndFalls)
{
    announce({.fetchedAt = now(), .isConnecting = true});
    world.vpn.raise();
    EXPECT_EQ(timeline().state(), WidgetState::connecting);
    world.vpn.killExtension();
    EXPECT_EQ(timeline().state(), WidgetState::connecting);
    world.vpn.raise();
    announce({.fetchedAt = now()});
    EXPECT_EQ(timeline().state(), WidgetState::connected) << "no other announcement counts more than the tunnel";
}

TEST_F(Widget, ATunnelWhoseApplicationHasDiedGetsItsPlaceOnceTheAnnouncementHasEnded)
{
    announce({.fetchedAt = now(), .isConnecting = true});
    world.vpn.raise();
    EXPECT_EQ(timeline().state(), WidgetState::connecting);
    world.advance(59s);
    EXPECT_FALSE(timeline().geo());
    EXPECT_EQ(lookupsIn(1s), 1);
    EXPECT_EQ(timeline().state(), WidgetState::connected);
    EXPECT_EQ(timeline().geo().value_or(GeoResult()).city, "Amsterdam");
}

TEST_F(Widget, WithoutAnAccountItStillEndsThePersonsTunnelButNotTheServiceChannel)
{
    VPNWidgetModel model;
    world.vpn.raise();
    VPNWidgetSnapshot::clear();
    timeline().ask();
    ASSERT_EQ(model.buttonText(), localized("disconnect"));
    model.press();
    settle();
    EXPECT_EQ(world.vpn.status(), TunnelStatus::disconnected);
    EXPECT_EQ(model.buttonText(), localized("widget_open_application"));

    service.lendServiceAccount();
    TunnelConfigFile::write(builtInServiceChannelConfig());
    world.vpn.raise();
    settle();
    EXPECT_EQ(model.buttonText(), localized("widget_open_application"));
}

TEST_F(Widget, SaysThatItsConnectHasFailedUntilATunnelIsUp)
{
    VPNWidgetModel model;
    timeline();
    world.vpn.failingStarts = {VPNError("ZuriruExt", 1, "No node")};
    model.press();
    ASSERT_TRUE(waitUntil([&] { return model.hasFailed(); }));
    EXPECT_EQ(model.property("statusText"), localized("vpn_error_occurred"));
    world.vpn.raise();
    settle();
    world.vpn.killExtension();
    settle();
    EXPECT_EQ(model.property("statusText"), localized("vpn_disconnected"));
}

TEST_F(Widget, AsksASilentVPNServiceAgainSoon)
{
    world.vpn.failingCalls = {{"loadAll", VPNError(VPNError::serviceUnavailable, "Late")}};
    timeline();
    world.advance(1s);
    EXPECT_FALSE(timeline().canSwitch());
    world.vpn.failingCalls.clear();
    world.advance(10s);
    EXPECT_TRUE(timeline().canSwitch());
}

TEST_F(Widget, AsksNobodyBeforeThePersonHasAgreed)
{
    AppGroup::defaults().remove("tavi.widget.mayLookUp");
    VPNWidgetSnapshot::clear();
    timeline();
    EXPECT_EQ(lookupsIn(60s), 0);
    GeoProvider::allow();
    reloadAllTimelines();
    EXPECT_TRUE(waitUntil([] { return timeline().geo().has_value(); }));
}

TEST_F(Widget, OffersARefreshOnceItMayAskSomebody)
{
    AppGroup::defaults().remove("tavi.widget.mayLookUp");
    VPNWidgetSnapshot{.fetchedAt = now()}.save();
    QQmlEngine engine;
    installUIKit(engine);
    WidgetWindow window(engine);
    const Hands hands(window);
    ASSERT_TRUE(hands.waitFor(localized("connect")));
    EXPECT_FALSE(hands.sees(localized("widget_refresh_hint")) || hands.sees(localized("widget_refresh")));

    GeoProvider::allow();
    reloadAllTimelines();
    EXPECT_TRUE(hands.waitFor(localized("widget_refresh")));
}

TEST_F(Widget, AsksAgainAtItsTimesAndNotForItsOwnSaves)
{
    timeline();
    EXPECT_EQ(lookupsIn(29s), 0);
    EXPECT_EQ(lookupsIn(2s), 1);
    QTest::qWait(50);
    EXPECT_EQ(lookupsIn(1799s), 0);
    EXPECT_EQ(lookupsIn(1s), 1);

    world.advance(8s);
    world.network.path = world.network.path.get();
    EXPECT_EQ(lookupsIn(0.5s), 1);

    world.clock.jump(-1h);
    timeline().ask();
    EXPECT_EQ(lookupsIn(0s), 1) << "a clock that ran ahead";

    service.troubles = {{.path = "/dev/geoip", .status = 500}};
    timeline().refresh();
    EXPECT_EQ(lookupsIn(0s), 1);
    EXPECT_EQ(timeline().geo()->city, "Amsterdam");
}

TEST_F(Widget, BelievesOfASnapshotOnlyAStartAndThatForAMinute)
{
    VPNWidgetModel model;
    announce({.isVPNConnected = true, .fetchedAt = now()});
    EXPECT_FALSE(model.property("isActive").toBool());

    const VPNWidgetSnapshot announced{.fetchedAt = now(), .isConnecting = true};
    announce(announced);
    EXPECT_EQ(lookupsIn(31s), 1);
    EXPECT_EQ(stored(), announced) << "the application may be replacing it";
    world.advance(28s);
    EXPECT_EQ(model.property("statusText"), localized("vpn_status_connecting"));
    world.advance(1s);
    EXPECT_EQ(model.property("statusText"), localized("vpn_disconnected"));

    announce({.fetchedAt = now(), .isConnecting = true});
    model.press();
    settle();
    EXPECT_TRUE(DesiredState::isSwitchedOff()) << "the button said disconnect";
    EXPECT_TRUE(world.vpn.starts.isEmpty());
}

TEST_F(Widget, SignedOutItMakesNoSnapshotAndOpensTheApplication)
{
    VPNWidgetModel model;
    int wanted = 0;
    const auto watch = observe<ApplicationWanted>([&] { ++wanted; });
    timeline();
    VPNWidgetSnapshot::clear();
    timeline().ask();
    EXPECT_FALSE(timeline().geo());
    EXPECT_EQ(lookupsIn(0s), 1);
    model.press();
    EXPECT_FALSE(await(TunnelSwitch::setAndWait(true)));
    EXPECT_EQ(wanted, 1);
    EXPECT_FALSE(VPNWidgetSnapshot::exists());
    EXPECT_TRUE(world.vpn.starts.isEmpty());
}

TEST_F(Widget, FollowsTheProfileAsItGoesAndComes)
{
    EXPECT_TRUE(timeline().canSwitch());
    await(world.vpn.remove(world.vpn.profiles().first()));
    EXPECT_FALSE(timeline().canSwitch());
    VPNProfile profile;
    profile.provider = "com.tavione.vpn.zuriru";
    await(world.vpn.save(profile));
    EXPECT_TRUE(timeline().canSwitch());
    world.vpn.raise();
    EXPECT_EQ(timeline().state(), WidgetState::connected);
}

TEST_F(Widget, WindowSwitchesMovesAndKeepsSizeAndPlace)
{
    AppliedNode::setGroup("fi-hel");
    setLocationLabels({{"fi-hel", "<b>Helsinki"}}, {});
    int wanted = 0;
    const auto watch = observe<ApplicationWanted>([&] { ++wanted; });
    QQmlEngine engine;
    installUIKit(engine);
    QRect left;
    {
        WidgetWindow window(engine);
        Hands hands(window);
        EXPECT_FALSE(hands.sees("<b>Helsinki"));
        hands.click(localized("connect"));
        EXPECT_TRUE(hands.waitFor("<b>Helsinki"));
        hands.click(localized("disconnect"));
        EXPECT_TRUE(hands.waitFor(localized("vpn_disconnected")));

        window.setFamily(WidgetWindow::Small);
        // A tap that comes sooner was meant for what the window covers.
        QTest::qWait(QGuiApplication::styleHints()->mouseDoubleClickInterval());
        hands.rest("open", QGuiApplication::styleHints()->mouseDoubleClickInterval());
        hands.tap("open");
        EXPECT_EQ(wanted, 1) << "a slow double tap is one";

        const QPoint before = window.position();
        QTest::mousePress(&window, Qt::LeftButton, {}, {80, 80});
        QTest::mouseMove(&window, {20, 120});
        QTest::mouseRelease(&window, Qt::LeftButton, {}, {80, 80});
        settle();
        EXPECT_EQ(window.position() - before, QPoint(-60, 40));
        EXPECT_EQ(wanted, 1) << "a drag is no click";
        left = window.geometry();

        hands.rest("open");
        ASSERT_TRUE(QApplication::activePopupWidget());
        QApplication::activePopupWidget()->close();
        EXPECT_EQ(wanted, 1) << "a finger that rests opens the menu alone";
    }
    Defaults::standard().set("widgetPlace", QVariantList{9000, 9000});
    EXPECT_EQ(WidgetWindow(engine).geometry(), QRect(left.topLeft(), QSize(170, 170)))
        << "it counts from its own screen, wherever that stands now";

    Defaults::standard().set("widgetPlaceOnScreen", QVariantList{"unplugged", 20, 20});
    EXPECT_TRUE(QGuiApplication::primaryScreen()->geometry().contains(WidgetWindow(engine).geometry()));
    Defaults::standard().set("widgetPlace", QVariantList{100, 200});
    EXPECT_EQ(WidgetWindow(engine).position(), QPoint(100, 200));
}

} // namespace
