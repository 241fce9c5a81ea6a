#include "Platform/desktop/LoginItem.h"
#include "Platform/files/Files.h"
#include "Platform/testing/TestNotifications.h"
#include "TAVICore/account/OfflineAccountCache.h"
#include "TAVICore/brand/BrandConfig.h"
#include "TAVICore/credentials/KeychainHelper.h"
#include "TAVICore/events/AnomalyReporter.h"
#include "TAVICore/hosts/APIHosts.h"
#include "TAVICore/protection/DNSProtectionState.h"
#include "TAVICore/tunnel/ConfigLink.h"
#include "TAVICore/tunnel/DesiredState.h"
#include "TAVICore/tunnel/TrustZuriruConfig.h"
#include "TAVICore/tunnel/TunnelConfigFile.h"
#include "TAVICore/tunnel/TunnelRecords.h"
#include "TAVIONE/bypass/BypassSettingsManager.h"
#include "TAVIONE/connection/AutoConnect.h"
#include "TAVIONE/connection/location/LocationSwitchCoordinator.h"
#include "TAVIONE/connection/recovery/StartNote.h"
#include "TAVIONE/connection/restricted/RestrictedAreaBootstrap.h"
#include "TAVIONE/connection/restricted/ServiceChannelGate.h"
#include "TAVIONE/launch/DeepLinkRouter.h"
#include "TAVIONE/launch/Leftovers.h"
#include "TAVIONE/launch/Presence.h"
#include "TAVIONE/locations/VPNLocationModel.h"
#include "TAVIONE/popover/ConnectToggle.h"
#include "TAVIONE/popover/ConnectionModel.h"
#include "TAVIONE/shell/AppMessages.h"
#include "TAVIONE/shell/SystemExtensionManager.h"
#include "TAVIONE/signin/AuthAdapter.h"
#include "TAVIONE/tests/LaunchFixture.h"
#include "TAVIUIKit/messages/MacFeedbackCenter.h"

namespace {

class LaunchTest : public LaunchFixture {
protected:
    LaunchTest() { haveRunBefore(); }

    void leaveProfile()
    {
        const auto &brand = BrandConfig::current();
        world.vpn.add(
            {.name = brand.vpnProfileName, .serverAddress = brand.vpnServerLabel(), .provider = brand.zuriruBundleID});
    }
    void expectFailedAutoConnect()
    {
        leaveProfile();
        Defaults::standard().set("autoConnect", true);
        launch();
        ASSERT_TRUE(passUntil([] { return !TestNotifications::shared().shown.isEmpty(); }));
        EXPECT_EQ(TestNotifications::shared().shown.first().id, "vpn_bg_reconnect_failed");
    }
    void expectFailedAutoConnectWithoutService()
    {
        world.vpn.failingCalls["loadAll"] = {VPNError::serviceUnavailable, "No reply"};
        expectFailedAutoConnect();
    }
    void startService()
    {
        world.vpn.failingCalls.clear();
        world.vpn.killService();
        pass(10s);
    }
    void leaveTunnel()
    {
        leaveProfile();
        world.vpn.raise();
        drain();
    }
};

} // namespace

TEST_F(LaunchTest, AnAutoConnectThatIsGivenUpNotifies)
{
    service.lendServiceAccount();
    world.vpn.failingStarts.fill(VPNError(VPNError::connectionFailed, "Refused"), 100);
    expectFailedAutoConnect();
    world.vpn.failingStarts.clear();
    EXPECT_TRUE(outcome(RestrictedAreaBootstrap::raiseServiceChannel(10s)));
    pass(1s);
    EXPECT_EQ(TestNotifications::shared().withdrawn, QStringList()) << "only the service's channel is on";
    ASSERT_TRUE(connect());
    EXPECT_EQ(TestNotifications::shared().withdrawn, QStringList({"vpn_bg_reconnect_failed", "vpn_network_restricted"}))
        << "the VPN is on";
}

TEST_F(LaunchTest, AsDoesOneThatEndsAtTheDeviceLimit)
{
    service.troubles = {{.path = "/vpn/config", .status = 403, .code = "device_limit"}};
    expectFailedAutoConnect();
}

TEST_F(LaunchTest, AndOneWithoutAVPNService)
{
    DesiredState::set(true, "the last run");
    expectFailedAutoConnectWithoutService();
    EXPECT_EQ(DesiredState::get(), true) << "on-demand raises the tunnel once the service is there";
}

TEST_F(LaunchTest, WhichIsMadeGoodWhenItComes)
{
    expectFailedAutoConnectWithoutService();
    startService();
    EXPECT_EQ(shown(), VPNStatus::connected);
}

TEST_F(LaunchTest, UnlessThePersonHasSwitchedOffMeanwhile)
{
    expectFailedAutoConnectWithoutService();
    switchInWidget(false);
    startService();
    EXPECT_TRUE(world.vpn.starts.isEmpty());
}

TEST_F(LaunchTest, OrWantsNoSuchConnectAnyMore)
{
    expectFailedAutoConnectWithoutService();
    Defaults::standard().set("autoConnect", false);
    startService();
    EXPECT_TRUE(world.vpn.starts.isEmpty());
}

TEST_F(LaunchTest, OrHasTakenAnotherVPN)
{
    expectFailedAutoConnectWithoutService();
    const QHostAddress theirs("10.8.0.2");
    world.network.all =
        QList<NetworkInterface>{{.name = "wg0", .isTunnel = true, .isActive = true, .addresses = {theirs}}};
    world.network.sources = QList{theirs};
    startService();
    EXPECT_TRUE(world.vpn.starts.isEmpty());
}

TEST_F(LaunchTest, WhoLogsOutWhileTheTunnelRisesFindsNoVPNWhereTheDisplayEndsFirst)
{
    leaveProfile();
    world.vpn.holdsStarts = true;
    launch();
    press();
    ASSERT_TRUE(passUntil([this] { return !world.vpn.starts.isEmpty(); }));
    Quitting::shared().displayLost();
    EXPECT_EQ(DesiredState::get(), false);
    EXPECT_FALSE(StartNote::takeLeftover()) << "the next launch would go on with the start";
}

class QuitInAnOutage : public LaunchTest, public testing::WithParamInterface<bool> {};

TEST_P(QuitInAnOutage, LeavesTheVPNInTheWidgetWhereItWas)
{
    const auto next = [] { return ConfigLink::parse(appGroupZuriruConfig())->host; };
    leaveProfile();
    launch();
    ASSERT_TRUE(connect());
    if (GetParam())
        LocationSwitchCoordinator::shared().pick("us-nyc");
    pass(31s, 1s);
    const auto home = next();
    world.vpn.failingStarts.fill(VPNError(VPNError::connectionFailed, "Refused"), 100);
    world.vpn.drop();
    ASSERT_TRUE(passUntil([&] { return next() != home && vpn().status->isDown(); }));
    Quitting::shared().request();
    ASSERT_TRUE(passUntil([this] { return ended; }));
    EXPECT_EQ(next(), home);
}

INSTANTIATE_TEST_SUITE_P(Picked, QuitInAnOutage, testing::Bool());

TEST_F(LaunchTest, WhoeverPressesMeanwhileSeesItFailInstead)
{
    world.vpn.failingStarts.fill(VPNError(VPNError::connectionFailed, "Refused"), 100);
    leaveProfile();
    Defaults::standard().set("autoConnect", true);
    launch();
    ASSERT_TRUE(passUntil([this] { return !events("autoconnect_fired").isEmpty(); }));
    press();
    ASSERT_TRUE(passUntil([] { return VPNManager::shared().connectGaveUp.get(); }));
    EXPECT_TRUE(TestNotifications::shared().shown.isEmpty());
}

TEST_F(LaunchTest, AnAutoConnectWaitsForTheNetworkWhateverTheSwitchForDropsSays)
{
    leaveProfile();
    Defaults::standard().set("autoConnect", true);
    Defaults::standard().set("vpnAutoReconnect", false);
    setNetwork(false);
    launch();
    pass(60s, 1s);
    setNetwork(true);
    EXPECT_TRUE(comesUpForThePerson());
}

TEST_F(LaunchTest, TheNoticeOfNoInternetGoesWhenTheTunnelIsBack)
{
    const auto isTold = [] {
        const auto *message = MacFeedbackCenter::shared().current();
        return message && message->title == localized("vpn_no_internet_title");
    };
    leaveProfile();
    launch();
    setNetwork(false);
    press();
    ASSERT_TRUE(passUntil(isTold));
    setNetwork(true);
    ASSERT_TRUE(comesUpForThePerson());
    EXPECT_FALSE(isTold());
}

TEST_F(LaunchTest, AConnectionThatIsLostForGoodIsToldOfUntilTheNext)
{
    const auto isTold = [] {
        const auto *message = MacFeedbackCenter::shared().current();
        return message && message->message == localized("vpn_notice_lost_body");
    };
    leaveProfile();
    launch();
    ASSERT_TRUE(connect());
    vpn().setAutoReconnectEnabled(false);
    pass(31s);
    world.vpn.killExtension();
    ASSERT_TRUE(passUntil(isTold));
    ASSERT_TRUE(connect());
    drain();
    EXPECT_FALSE(isTold());
}

TEST_F(LaunchTest, AChosenLocationThatDoesntAnswerIsToldOfUntilTheNextPick)
{
    const QString text = "No answer: Warsaw. Connected: Amsterdam.";
    const auto isTold = [&] {
        const auto *message = MacFeedbackCenter::shared().current();
        return message && message->message == text;
    };
    leaveProfile();
    launch();
    ASSERT_TRUE(connect());
    pass(2s);
    vpn().disconnect(true);
    pass(5s);
    VPNLocationModel().choose(Catalogue::dead);
    pass(5s);

    ASSERT_TRUE(connect());
    drain();
    EXPECT_TRUE(isTold());
    EXPECT_TRUE(TestNotifications::shared().shown.isEmpty()) << "that tunnel may yet fall";
    pass(30s);
    EXPECT_EQ(TestNotifications::shared().shown.value(0).body, text);
    EXPECT_TRUE(isTold());
    VPNLocationModel().choose("us-nyc");
    drain();
    EXPECT_FALSE(isTold());
}

TEST_F(LaunchTest, ConnectsByItselfWhenAskedTo)
{
    leaveProfile();
    Defaults::standard().set("autoConnect", true);
    launch();
    pass(2.5s);
    EXPECT_EQ(openWindows(), "");
    EXPECT_TRUE(world.vpn.starts.isEmpty());
    EXPECT_TRUE(comesUpForThePerson());
}

TEST_F(LaunchTest, ButNotAfterASwitchOffInItsFirstSeconds)
{
    Defaults::standard().set("autoConnect", true);
    DesiredState::set(true, "widget");
    leaveTunnel();
    launch();
    pass(1s);
    switchInWidget(false);
    const auto starts = world.vpn.starts.size();
    pass(30s);
    EXPECT_EQ(world.vpn.starts.size(), starts);
}

TEST_F(LaunchTest, NorForSomebodyWhoHasSignedOut)
{
    service.lendServiceAccount();
    leaveProfile();
    Defaults::standard().set("autoConnect", true);
    APIClient::shared().clearAuthToken();
    KeychainHelper::shared().deleteLastLoggedInUserId();
    ServiceChannelGate::markSignedOutDeliberately(true);
    launch();
    pass(40s, 1s);
    EXPECT_TRUE(world.vpn.starts.isEmpty());
    EXPECT_EQ(events("autoconnect_deferred").value(0).reason, "no_config");
}

TEST_F(LaunchTest, AChangeOfAccountEndsEvenATunnelThatWaitsForTheNetworkAndSaysSo)
{
    leaveProfile();
    launch();
    AuthAdapter::runAccountSwitchCleanup();
    pass(1s);
    EXPECT_FALSE(MacFeedbackCenter::shared().current()) << "there was nothing to end";

    ASSERT_TRUE(connect());
    setNetwork(false);
    world.vpn.drop();
    pass(10s);
    ASSERT_EQ(status(), VPNStatus::disconnected);
    AuthAdapter::runAccountSwitchCleanup();
    pass(1s);
    EXPECT_EQ(world.vpn.status(), TunnelStatus::disconnected);
    ASSERT_TRUE(MacFeedbackCenter::shared().current());
    EXPECT_EQ(MacFeedbackCenter::shared().current()->title, localized("vpn_notice_account_change_title"));
}

TEST_F(LaunchTest, ATunnelThatThePersonWantsStays)
{
    DesiredState::set(true, "widget");
    TunnelConfigFile::write("trusttunnel://own:secret@own.localhost:443");
    leaveTunnel();
    launch();
    pass(5s);
    EXPECT_EQ(world.vpn.status(), TunnelStatus::connected);
}

TEST_F(LaunchTest, ATunnelThatAKilledRunLeftOnOldRulesIsReconnectedOnce)
{
    DesiredState::set(true, "widget");
    TunnelConfigFile::write("trusttunnel://own:secret@own.localhost:443");
    Defaults::standard().set("runningTunnelRules", QByteArray("older"));
    // Rules that arrive, and resolvers that are missing, would be reasons of their own.
    await(BypassSettingsManager::shared().sync());
    OfflineAccountCache::save(DNSProtectionState(), OfflineAccountCache::dnsProtectionState);
    TrustZuriruConfig::storeEntryDNS(service.configLink({}, service.catalogue.entryFor("")));
    leaveTunnel();
    launch();
    pass(30s);
    EXPECT_EQ(world.vpn.starts.size(), 2);
    EXPECT_EQ(world.vpn.status(), TunnelStatus::connected);

    vpn().disconnect(true);
    pass(5s);
    EXPECT_FALSE(Defaults::standard().has("runningTunnelRules"));
}

TEST_F(LaunchTest, ATunnelOnAnImportedSourceKeepsItThroughARestart)
{
    const QString link = "trusttunnel://friend:secret@de-fra.localhost:443";
    DesiredState::set(true, "widget");
    ImportedSource::note(link);
    TunnelConfigFile::write(link);
    Defaults::standard().set("runningTunnelRules", QByteArray("older"));
    leaveTunnel();
    launch();
    pass(30s);
    ASSERT_GT(world.vpn.starts.size(), 1);
    EXPECT_TRUE(world.vpn.starts.last().profile.configuration["config"].contains("friend"));
}

TEST_F(LaunchTest, ATunnelAgainstTheirWishIsTakenDown)
{
    leaveTunnel();
    DesiredState::set(false, "widget");
    DesiredState::setSwitchedOff(true);
    launch();
    pass(30s);
    EXPECT_EQ(world.vpn.status(), TunnelStatus::disconnected);
    EXPECT_FALSE(world.vpn.profiles().first().isOnDemandEnabled);
}

TEST_F(LaunchTest, TheOneTimeConnectionIsSpentOnlyByATunnel)
{
    leaveProfile();
    launch();
    VPNManager::shared().setStatus({VPNStatus::error, "earlier"});
    world.vpn.failingCalls["start"] = VPNError(VPNError::configurationDisabled, "disabled");
    outcome(AutoConnect::onceIfNeeded());
    EXPECT_EQ(events("autoconnect_deferred").last().reason, "connect_failed");

    world.vpn.failingCalls.clear();
    VPNManager::shared().disconnect(true);
    pass(10s);
    outcome(AutoConnect::onceIfNeeded());
    ASSERT_TRUE(comesUpForThePerson());
    VPNManager::shared().disconnect(true);
    pass(10s);
    outcome(AutoConnect::onceIfNeeded());
    EXPECT_EQ(events("autoconnect_fired").size(), 2);
}

TEST_F(LaunchTest, TheProfileIsDisarmedBeforeTheProgramEnds)
{
    leaveProfile();
    launch();
    auto profile = world.vpn.profiles().first();
    profile.isOnDemandEnabled = true;
    DesiredState::set(false, "widget");
    await(world.vpn.save(profile));

    std::optional<bool> wasArmed;
    QObject::connect(&*application, &Launch::ended, [&] { wasArmed = world.vpn.profiles().first().isOnDemandEnabled; });
    Quitting::shared().request();
    Quitting::shared().request();
    ASSERT_TRUE(passUntil([&] { return ended; }));
    EXPECT_EQ(wasArmed, false);
    EXPECT_EQ(events("session_end").size(), 1);
}

TEST_F(LaunchTest, ComingBackCountsAtMostEveryThirtySeconds)
{
    int returns = 0;
    const auto watch = observe<AppDidBecomeActive>([&] { ++returns; });
    launch();
    EXPECT_EQ(returns, 1);
    const auto comeBackAfter = [&](Seconds pause) {
        world.desktop.isActive = false;
        pass(pause, pause);
        world.desktop.isActive = true;
        drain();
        return returns;
    };
    EXPECT_EQ(comeBackAfter(29s), 1);
    EXPECT_EQ(comeBackAfter(2s), 2);
    pass(30s, 30s);
    windows.togglePanel({});
    drain();
    EXPECT_EQ(returns, 3);
    world.clock.sleep(8h);
    EXPECT_EQ(comeBackAfter(1s), 4);
    ASSERT_EQ(events("install_type").size(), 1);
    EXPECT_EQ(events("install_type").first().state, "returning");
}

TEST_F(LaunchTest, LinksOpenWhatTheyNameAndNothingElse)
{
    const QString website = BrandConfig::current().websiteURL.toString();
    const QList<std::pair<QString, QString>> links{
        {"tavione://home", "Main"},
        {"tavione://servers?from=push#top", "ServerPicker"},
        {"tavione://settings/notifications", "Settings"},
        {"tavione://legal/terms", "Settings"},
        {"tavione://legal/other", ""},
        {"tavione://Home", ""},
        {"tavione://update/now", website},
        {"https://example.org/in?token=s3cret", "https://example.org/in?token=s3cret"},
        {"tt://user:s3cret@host", ""},
        {"file:///etc/passwd", ""},
        {"no link", ""},
    };
    for (const auto &[link, opens] : links) {
        DeepLinkRouter::handle(link);
        EXPECT_EQ(openWindows() + world.desktop.takeVisited().join(' '), opens) << link.toStdString();
        for (const auto kind : {Main, ServerPicker, Settings})
            windows.close(kind);
    }
    EXPECT_FALSE(logged("s3cret"));
}

TEST_F(LaunchFixture, ALinkIsNotCalledFollowedWhileTheConsentIsDue)
{
    launch();
    DeepLinkRouter::handle("tavione://servers");
    drain();
    EXPECT_EQ(openWindows(), "Consent");
    EXPECT_FALSE(logged("Navigating to"));
}

TEST_F(LaunchTest, ALinkFromTheDesktopReachesItsWindow)
{
    launch();
    Presence::open({"tavione://account"});
    drain();
    EXPECT_EQ(openWindows(), "Main Settings");
}

TEST_F(LaunchTest, AFreshInstallationKeepsTheSessionButNoTunnelOfAnOldOne)
{
    TunnelConfigFile::write("trusttunnel://old:secret@old.localhost:443");
    Defaults::standard().remove("hasGivenDataConsent");
    leaveTunnel();
    launch();
    pass(5s);
    EXPECT_FALSE(TunnelConfigFile::read());
    EXPECT_EQ(world.vpn.status(), TunnelStatus::disconnected);
    at(Consent).click(localized("consent_agree"));
    EXPECT_EQ(openWindows(), "Main");
}

TEST_F(LaunchTest, TheStartAtLoginFollowsTheDesktopAfterTheFirstLaunch)
{
    auto &item = LoginItem::shared();
    const auto startsAfterLaunch = [&](std::optional<bool> setting) {
        Defaults::standard().set("startAtLogin", setting);
        Leftovers::tidy();
        EXPECT_EQ(Defaults::standard().get<bool>("startAtLogin"), item.isEnabled());
        return item.isEnabled();
    };
    EXPECT_FALSE(startsAfterLaunch(true));
    ASSERT_TRUE(item.setEnabled(true)
                && Files::replace(item.path(), "[Desktop Entry]\nExec=\"/where/it/was/before\"\n"));
    EXPECT_TRUE(startsAfterLaunch(true));
    EXPECT_TRUE(Files::read(item.path()).value_or("").contains(QCoreApplication::applicationFilePath().toUtf8()));
    Files::append(item.path(), "Hidden=true\n");
    EXPECT_FALSE(startsAfterLaunch(true));
    item.setEnabled(true);
    EXPECT_TRUE(startsAfterLaunch(false)) << "the person has made the entry";
    EXPECT_FALSE(startsAfterLaunch(std::nullopt));
}

TEST_F(LaunchTest, AMissingExtensionStopsAPressUntilItIsThere)
{
    leaveProfile();
    Defaults::standard().set("systemExtensionInstalled", true);
    world.vpn.failingCalls["activate"] = VPNError(VPNError::extensionLost, "not installed");
    launch();
    auto &extension = SystemExtensionManager::shared();
    EXPECT_FALSE(extension.isInstalled);
    EXPECT_EQ(extension.error.get(), "not installed");
    ConnectToggle::shared().toggleConnection();
    pass(1s);
    ASSERT_TRUE(MacFeedbackCenter::shared().current());
    EXPECT_EQ(MacFeedbackCenter::shared().current()->title, localized("sysext_required_title"));
    EXPECT_TRUE(world.vpn.starts.isEmpty());

    world.vpn.failingCalls.clear();
    ConnectToggle::shared().toggleConnection();
    ASSERT_TRUE(comesUpForThePerson());
    EXPECT_TRUE(extension.isInstalled && !extension.error.get());
    EXPECT_TRUE(world.vpn.starts.last().options) << "the extension would take the start for the system's";
}

TEST_F(LaunchTest, AServiceThatComesLateIsNotCalledMissingUnderItsTunnel)
{
    leaveProfile();
    Defaults::standard().set("autoConnect", true);
    for (const auto *call : {"activate", "loadAll"})
        world.vpn.failingCalls[call] = VPNError(VPNError::extensionLost, "not installed");
    launch();
    ConnectToggle::shared().toggleConnection();
    pass(1s);
    const ConnectionModel panel;
    ASSERT_TRUE(panel.lacksExtension() && MacFeedbackCenter::shared().current());

    world.vpn.failingCalls.clear();
    ASSERT_TRUE(comesUpForThePerson());
    EXPECT_FALSE(panel.lacksExtension());
    EXPECT_FALSE(MacFeedbackCenter::shared().current());
}

TEST_F(LaunchTest, WhatTheCoreNoticesBecomesEvents)
{
    launch();
    AnomalyReporter::report("two_tokens", {{"path", "panel"}});
    EXPECT_EQ(events("state_conflict").last().context, QJsonObject({{"path", "panel"}}));

    service.troubles = {{.silent = true}};
    outcome(APIHosts::shared().findLive());
    const auto race = events("api_host_result").last();
    EXPECT_EQ(race.detail, "race_none");
    EXPECT_EQ(race.context.keys(), QStringList({"fails", "ms", "phase", "tls12", "tried", "v"}));

    SignedAPIHosts::shared().offer(QByteArray("{}"), "mirror");
    EXPECT_EQ(events("api_hosts_doc").last().reason, "malformed");
}

TEST_F(LaunchFixture, TheSettingsWaitForTheConsent)
{
    launch();
    at(Consent).press(Qt::Key_Comma, Qt::ControlModifier);
    EXPECT_EQ(openWindows(), "Consent");
}

TEST_F(LaunchTest, TheReasonOfAFailedConnectComesIntoViewInASmallWindow)
{
    launch();
    auto &window = windows.show(Main);
    window.resize(window.minimumSize());
    pass(5s);
    const Hands hands(window);
    const auto isInView = [&](const char *name) {
        const auto *item = hands.item(name);
        const auto *area = item->parentItem()->parentItem()->parentItem();
        return area->boundingRect().contains(item->mapRectToItem(area, item->boundingRect()));
    };
    vpn().setStatus({VPNStatus::error, "No way"});
    EXPECT_TRUE(waitUntil([&] { return isInView("reason") && !isInView("statusCard"); }));
    vpn().setStatus(VPNStatus::disconnected);
    EXPECT_TRUE(waitUntil([&] { return isInView("statusCard"); }));
}

TEST_F(LaunchTest, ARefusedPermissionIsAnsweredByOneCard)
{
    launch();
    windows.showMainWindow();
    ConnectToggle::shared().toggleConnection();
    world.vpn.permission = false;
    at(Gate).click(localized("vpn_gate_agree"));
    ASSERT_TRUE(passUntil([&] { return vpn().requiresVPNPermission.get(); }));
    closeByHand(Gate);
    pass(2s);
    auto &cards = MacFeedbackCenter::shared();
    ASSERT_TRUE(cards.current());
    cards.dismissCurrent();
    drain();
    EXPECT_FALSE(cards.current());
}
