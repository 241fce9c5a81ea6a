// The chosen location is kept until it was tried and lost on a network that worked.

#include "Platform/defaults/Defaults.h"
#include "Platform/testing/TestNotifications.h"
#include "Platform/testing/TestVPN.h"
#include "TAVICore/brand/AppGroup.h"
#include "TAVICore/catalogue/VPNEntries.h"
#include "TAVICore/tunnel/ConfigLink.h"
#include "TAVICore/tunnel/DesiredState.h"
#include "TAVICore/tunnel/TunnelConfigFile.h"
#include "TAVICore/tunnel/TunnelRecords.h"
#include "TAVIONE/connection/config/PersonalConfig.h"
#include "TAVIONE/connection/entries/EntryChooser.h"
#include "TAVIONE/connection/flow/ConnectFlow.h"
#include "TAVIONE/connection/location/LocationSwitchCoordinator.h"
#include "TAVIONE/connection/location/VPNLocationService.h"
#include "TAVIONE/connection/recovery/TunnelRecovery.h"
#include "TAVIONE/tests/ConnectionTest.h"

#include <QTcpServer>

namespace {

class ChosenLocation : public ConnectionTest {
protected:
    void SetUp() override
    {
        world.vpn.onStart = [this, rise = world.vpn.onStart](TestVPN::Start start) -> Task<> {
            const auto config = appGroupZuriruConfig();
            raised << configHost(config)->section('.', 0, 0);
            AppliedNode::setHost(*configHost(config));
            co_await rise(start);
            if (refusing.contains(raised.last()))
                throw VPNError(VPNError::connectionFailed, "Refused");
        };
        storePersonalConfig(await(vpn().config().fetchVPNConfig("test")).config);
        await(locations.loadLocations());
        ASSERT_TRUE(connect());
        switchOff();
    }

    void pick(const QString &group) { coordinator.pick(group); }
    void choose(const QString &group)
    {
        pick(group);
        pass(5s);
    }
    void switchOff()
    {
        pass(1s);
        vpn().disconnect(true);
        pass(1s);
        raised.clear();
    }
    void close(const QString &group, const QString &reason = "maintenance")
    {
        auto &offered = *std::ranges::find(service.catalogue.locations, group, &VPNLocation::group);
        offered.isSelectable = false;
        offered.unselectableReason = reason;
        await(locations.loadLocations());
    }
    /// Lets the tunnel come up silent, so that the check after the connect is running.
    void pressUntilChecking()
    {
        carriesTraffic = false;
        press();
        ASSERT_TRUE(passUntil([&] { return vpn().isCheckingTraffic().get(); }));
    }
    static QStringList told()
    {
        QStringList bodies;
        for (const auto &notification : TestNotifications::shared().shown)
            bodies << notification.body;
        return bodies;
    }
    /// Drops the node's tunnel, and has it refuse new ones for a moment.
    void restartNode(const QString &group)
    {
        refusing = {group};
        back_ = Clock::shared().after(0.5s, [this] { refusing.clear(); });
        world.vpn.drop(VPNError("ZuriruExt", -1, "Fell"));
    }
    void expectToRestOn(const QString &group, const QString &chosen = {})
    {
        pass(20s);
        EXPECT_EQ(shown(), VPNStatus::connected);
        EXPECT_EQ(raised.value(raised.size() - 1), group);
        EXPECT_EQ(locations.explicitSelection(), chosen.isEmpty() ? group : chosen);
    }
    void expectNothingElseTriedOrBlamed(const QString &group)
    {
        expectToRestOn(group);
        EXPECT_EQ(raised.count(group), raised.size()) << raised.join(' ').toStdString();
        EXPECT_TRUE(VPNEntries::shared().recentlyFailedAt().isEmpty());
    }

    /// The locations of the tunnel's starts, and those where a start fails.
    QStringList raised, refusing;
    VPNLocationService &locations = VPNLocationService::shared();
    LocationSwitchCoordinator &coordinator = LocationSwitchCoordinator::shared();

private:
    Timer back_;
};

class ChosenLocationWithoutEntries : public ChosenLocation {
protected:
    ChosenLocationWithoutEntries() { VPNEntries::shared().enabled = false; }
};

TEST_F(ChosenLocation, OutlivesANetworkWithoutAnUplink)
{
    choose("us-nyc");
    for (const bool inWidget : {false, true}) {
        setUplink(false);
        vpn().entries().scout.restartPreProbe("network");
        pass(15s);
        press();
        ASSERT_TRUE(passUntil([&] { return vpn().showConnectFailedSheet.get(); }));
        pass(1s);
        // Its mark is the newest, as after a second press.
        VPNEntries::shared().markFailed(service.catalogue.entryFor("us-nyc").id, "wifi");

        setUplink(true);
        raised.clear();
        inWidget ? switchInWidget(true) : void(press());
        expectToRestOn("us-nyc");
        EXPECT_EQ(raised, QStringList{"us-nyc"});
        switchOff();
    }
}

TEST_F(ChosenLocation, IsGoneBackToWhenTheUplinkComesInTheMiddleOfTheWalk)
{
    choose("us-nyc");
    world.vpn.onStart = [this, rise = world.vpn.onStart](TestVPN::Start start) -> Task<> {
        setUplink(!raised.isEmpty());
        co_await rise(start);
    };
    // The uplink is missing from the beginning, or goes after the probes.
    for (const bool isThereForProbes : {false, true}) {
        setUplink(isThereForProbes);
        ASSERT_TRUE(connect());
        EXPECT_EQ(raised.first(), "us-nyc");
        expectToRestOn("us-nyc");
        switchOff();
    }
}

TEST_F(ChosenLocation, IsGoneBackToOnlyOnceWhenItKillsTheExtension)
{
    choose("us-nyc");
    world.vpn.onStart = [this, rise = world.vpn.onStart](TestVPN::Start start) -> Task<> {
        co_await rise(start);
        if (raised.last() == "us-nyc")
            throw VPNError(VPNError::extensionLost, "The extension has ended");
    };
    ASSERT_TRUE(connect());
    pass(60s);
    EXPECT_EQ(shown(), VPNStatus::connected);
    EXPECT_LE(raised.count("us-nyc"), 4) << raised.join(' ').toStdString();
}

TEST_F(ChosenLocation, IsNotForgottenForTunnelsThatCarryNothingEither)
{
    choose("us-nyc");
    pressUntilChecking();
    ASSERT_TRUE(passUntil([&] { return vpn().showConnectFailedSheet.get(); }));
    EXPECT_EQ(locations.explicitSelection(), "us-nyc");
}

TEST_F(ChosenLocation, IsLostByOneStepOrByARefusedProbeBesideAnAnswer)
{
    refusing = {"us-nyc"};
    choose("us-nyc");
    VPNEntries::shared().markFailed(service.catalogue.entryFor("us-nyc").id, "wifi");
    ASSERT_TRUE(connect());
    EXPECT_EQ(raised, (QStringList{"us-nyc", "nl-ams"}));
    pass(25s);
    EXPECT_EQ(locations.explicitSelection(), "us-nyc") << "the other tunnel may yet fall";
    pass(10s);
    EXPECT_EQ(locations.explicitSelection(), std::nullopt);

    switchOff();
    choose(Catalogue::dead);
    ASSERT_TRUE(connect());
    EXPECT_EQ(raised, QStringList{"nl-ams"});
    pass(30s);
    EXPECT_EQ(locations.explicitSelection(), std::nullopt);
}

TEST_F(ChosenLocation, IsNotJudgedByACheckThatTheNetworkLeft)
{
    choose("us-nyc");
    for (const Seconds gone : {1.5s, 30.0s}) {
        pressUntilChecking();
        setNetwork(false);
        pass(gone);
        setNetwork(true);
        // The engine takes a moment to follow.
        pass(2s);
        carriesTraffic = true;
        expectNothingElseTriedOrBlamed("us-nyc");
        switchOff();
    }
}

TEST_F(ChosenLocation, IsNotBlamedForAStartThatTheNetworkLeftForAMoment)
{
    choose("us-nyc");
    world.vpn.holdsStarts = true;
    press();
    ASSERT_TRUE(passUntil([&] { return !raised.isEmpty(); }));
    setNetwork(false);
    drain();
    world.vpn.holdsStarts = false;
    world.vpn.finishStart(VPNError(VPNError::connectionFailed, "No network"));
    pass(1s);
    setNetwork(true);
    expectNothingElseTriedOrBlamed("us-nyc");
}

TEST_F(ChosenLocation, IsRaisedAgainByAReconnectDuringTheCheck)
{
    choose("us-nyc");
    pressUntilChecking();
    for (const qsizetype starts : {2, 3}) {
        start(vpn().flow().reconnect("protection_change"));
        ASSERT_TRUE(passUntil([&] { return raised.size() == starts && vpn().isCheckingTraffic(); }));
    }
    carriesTraffic = true;
    expectNothingElseTriedOrBlamed("us-nyc");
}

TEST_F(ChosenLocation, IsNotBlamedForAProcessOfOursThatDies)
{
    choose("us-nyc");
    const auto whileRising = [&](const std::function<void()> &die) {
        world.vpn.holdsStarts = true;
        press();
        ASSERT_TRUE(passUntil([&] { return !raised.isEmpty(); }));
        world.vpn.holdsStarts = false;
        die();
    };
    const VPNError ended(VPNError::serviceUnavailable, "The VPN service has ended");
    const std::function<void()> deaths[] = {
        [&] { whileRising([&] { world.vpn.killExtension(); }); },
        [&] { whileRising([&] { world.vpn.finishStart(ended); }); },
        [&] {
            pressUntilChecking();
            world.vpn.killExtension();
            carriesTraffic = true;
        },
    };
    for (const auto &death : deaths) {
        SCOPED_TRACE(&death - deaths);
        death();
        expectNothingElseTriedOrBlamed("us-nyc");
        switchOff();
    }
}

TEST_F(ChosenLocation, OutlivesAProcessOfOursThatDiesInAMove)
{
    choose("us-nyc");
    ASSERT_TRUE(connect());
    for (const auto die : {&TestVPN::killExtension, &TestVPN::killService}) {
        SCOPED_TRACE(die == &TestVPN::killExtension);
        pass(31s, 1s);
        raised.clear();
        world.vpn.holdsStarts = true;
        start(vpn().flow().reconnect("protection_change"));
        ASSERT_TRUE(passUntil([&] { return !raised.isEmpty(); }));
        world.vpn.holdsStarts = false;
        (world.vpn.*die)();
        expectNothingElseTriedOrBlamed("us-nyc");
    }
}

TEST_F(ChosenLocation, OutlivesARestartOfItsNode)
{
    choose("us-nyc");
    ASSERT_TRUE(connect());
    for (const bool isPortClosed : {false, true}) {
        SCOPED_TRACE(isPortClosed);
        pass(31s, 1s);
        raised.clear();
        if (isPortClosed)
            world.network.names["us-nyc.localhost"] = {QHostAddress("127.0.0.9")};
        restartNode("us-nyc");
        expectNothingElseTriedOrBlamed("us-nyc");
    }
}

TEST_F(ChosenLocation, OutlivesARestartAfterTunnelsThatWeHaveEnded)
{
    choose("us-nyc");
    ASSERT_TRUE(connect());
    const std::function<void()> ends[]{[this] { start(vpn().flow().reconnect("protection_change")); },
                                       [this] { world.vpn.killExtension(); }, [this] { world.vpn.killService(); }};
    for (const auto &end : ends) {
        SCOPED_TRACE(&end - ends);
        pass(31s, 1s);
        for (int tunnels = 0; tunnels < 3; ++tunnels) {
            end();
            pass(8s);
        }
        restartNode("us-nyc");
        expectNothingElseTriedOrBlamed("us-nyc");
    }
}

TEST_F(ChosenLocation, OutlivesASilentInternetBehindTheRouter)
{
    swallowWithoutUplink();
    choose("us-nyc");
    for (const Seconds gone : {48s, 80s, 102s}) {
        SCOPED_TRACE(gone.count());
        ASSERT_TRUE(connect());
        pass(40s, 1s);
        setUplink(false);
        pass(gone);
        setUplink(true);
        pass(40s, 1s);
        expectToRestOn("us-nyc");
        switchOff();
    }
}

TEST_F(ChosenLocation, OutlivesAChangeOfTheNetworkThatTakesAFewSeconds)
{
    choose("us-nyc");
    for (const Seconds gone : {4.5s, 5.5s, 6.5s, 8.0s}) {
        SCOPED_TRACE(gone.count());
        ASSERT_TRUE(connect());
        pass(40s, 1s);
        moveToOtherNetwork();
        setUplink(false);
        pass(gone);
        setUplink(true);
        expectToRestOn("us-nyc");
        switchOff();
    }
}

TEST_F(ChosenLocation, OutlivesAChangeOfTheNetworkThatComesWithThePick)
{
    for (const Seconds gone : {2s, 4s, 6s, 8s}) {
        SCOPED_TRACE(gone.count());
        choose("de-fra");
        ASSERT_TRUE(connect());
        pass(40s, 1s);
        moveToOtherNetwork();
        setUplink(false);
        pick("us-nyc");
        pass(gone);
        setUplink(true);
        expectToRestOn("us-nyc");
        switchOff();
    }
}

TEST_F(ChosenLocation, IsTriedAnewOnANetworkThatComesAtTheEndOfTheWalk)
{
    choose("us-nyc");
    for (const auto &location : locations.locations())
        refusing << location.group;
    service.troubles = {{.path = "/network-policy", .delay = 2}};
    const int asked = service.asked("/network-policy");
    press();
    ASSERT_TRUE(passUntil([&] { return service.asked("/network-policy") > asked; }));
    moveToOtherNetwork();
    refusing.clear();
    expectToRestOn("us-nyc");
}

TEST_F(ChosenLocation, IsNotBlamedForAnExtensionThatHangs)
{
    choose("us-nyc");
    world.vpn.holdsStarts = world.vpn.holdsStops = true;
    press();
    pass(28s);
    world.vpn.holdsStarts = world.vpn.holdsStops = false;
    world.vpn.finishStop();
    expectNothingElseTriedOrBlamed("us-nyc");
}

TEST_F(ChosenLocation, IsNotJudgedByACheckThatTheComputerSleptThrough)
{
    choose("us-nyc");
    pressUntilChecking();
    world.clock.jump(60s);
    pass(4s);
    carriesTraffic = true;
    expectNothingElseTriedOrBlamed("us-nyc");
}

TEST_F(ChosenLocation, DoesNotPayForTheShortTunnelsOfAnother)
{
    // On-demand would raise them before the application does.
    vpn().setAutoReconnectEnabled(false);
    ASSERT_TRUE(connect());
    pass(5s);
    world.vpn.drop();
    pass(5s);
    world.vpn.drop();
    pass(1s);
    pick("de-fra");
    pass(10s);
    ASSERT_EQ(raised.last(), "de-fra");
    world.vpn.drop();
    expectToRestOn("de-fra");
}

TEST_F(ChosenLocation, APickTakesBackItsOwnFailures)
{
    ASSERT_TRUE(connect());
    auto &entries = VPNEntries::shared();
    const auto other = service.catalogue.entryFor("de-fra").id;
    for (const auto id : {service.catalogue.entryFor("us-nyc").id, other})
        entries.markFailed(id, "wifi");
    pick("us-nyc");
    EXPECT_EQ(entries.recentlyFailedAt().keys(), QList{other});
    EXPECT_EQ(entries.recentlyDirectFailed("wifi").keys(), QList{other});
    expectToRestOn("us-nyc");
}

TEST_F(ChosenLocation, APickOfTheTunnelsOwnPlaceEndsOneThatTheServiceNeverHeardOf)
{
    ASSERT_TRUE(connect());
    for (const bool isHeard : {true, false}) {
        SCOPED_TRACE(isHeard);
        refusing = {"us-nyc"};
        service.troubles = {{.path = "/vpn/location", .status = 503}};
        choose("us-nyc");
        expectToRestOn("nl-ams", "us-nyc");
        if (isHeard)
            service.troubles = {};
        choose("nl-ams");
        outcome(vpn().config().fetchVPNConfig("test"));
        EXPECT_EQ(vpn().config().lastAssignedGroup(), "nl-ams");
    }
}

TEST_F(ChosenLocation, APickWhileOffHoldsForTheWidgetUnlessItIsRefused)
{
    service.troubles = {{.path = "/vpn/location", .delay = 3}};
    pick("us-nyc");
    switchInWidget(true);
    expectToRestOn("us-nyc");
    EXPECT_EQ(raised.size(), 1);

    switchOff();
    service.troubles = {{.path = "/vpn/location", .delay = 3, .status = 403}};
    pick("de-fra");
    switchInWidget(true);
    expectToRestOn("us-nyc");
}

TEST_F(ChosenLocation, ItsMaintenanceMovesTheTunnelElsewhere)
{
    choose("us-nyc");
    ASSERT_TRUE(connect());
    const auto &entry = service.catalogue.entryFor("us-nyc");
    VPNEntries::shared().confirmGood(VPNEntries::goodStepKey(entry.id, entry.addresses.first(), false), "wifi");
    pass(20s);
    close("us-nyc");
    pass(10s);
    EXPECT_EQ(raised, (QStringList{"us-nyc", "nl-ams"}));
    pass(30s);
    EXPECT_EQ(told(), QStringList{"Unavailable: New York. Connected: Amsterdam."});

    switchOff();
    choose("de-fra");
    pass(20s);
    close("de-fra");
    switchInWidget(true);
    pass(10s);
    EXPECT_EQ(raised, QStringList{"nl-ams"});
    pass(30s);
    EXPECT_EQ(told().size(), 2);
}

TEST_F(ChosenLocation, ClosedToThisPersonItIsNotSaidToBeSilent)
{
    choose("us-nyc");
    pass(20s);
    close("us-nyc", "blocked_in_region");
    ASSERT_TRUE(connect());
    pass(40s);
    EXPECT_EQ(told(), QStringList{"Unavailable: New York. Connected: Amsterdam."});
}

TEST_F(ChosenLocation, ItsFailureLeadsToNoneInMaintenanceWhileThereAreOthers)
{
    close("nl-ams");
    close("de-fra");
    choose("us-nyc");
    refusing = {"us-nyc"};
    press();
    ASSERT_TRUE(passUntilShown(VPNStatus::connected));
    EXPECT_EQ(raised, (QStringList{"us-nyc", Catalogue::late}));
}

TEST_F(ChosenLocation, OnceDroppedItsMaintenanceCutsNoTunnelElsewhere)
{
    choose(Catalogue::dead);
    ASSERT_TRUE(connect());
    pass(30s, 1s);
    close(Catalogue::dead);
    pass(10s);
    EXPECT_EQ(raised.size(), 1);
}

TEST_F(ChosenLocation, AConnectWaitsForNoSlowEntryButTriesItWhenItIsChosen)
{
    const auto secondsToStart = [&] {
        const auto begun = world.clock.uptime();
        press();
        EXPECT_TRUE(passUntil([&] { return !raised.isEmpty(); }));
        return (world.clock.uptime() - begun).count();
    };
    EXPECT_EQ(secondsToStart(), 0);
    switchOff();
    choose(Catalogue::late);
    vpn().entries().scout.dropPreProbe();
    EXPECT_EQ(secondsToStart(), 0.5);
    expectNothingElseTriedOrBlamed(Catalogue::late);
}

TEST_F(ChosenLocationWithoutEntries, AConfigurationFromBeforeThePickMovesNothingBack)
{
    ASSERT_TRUE(connect());
    pass(1s);
    service.troubles = {{.path = "/api/vpn/subscription", .delay = 8}};
    start(vpn().reconnectForProtectionChange());
    pass(1s);
    service.troubles = {};
    pick("us-nyc");
    expectToRestOn("us-nyc");
    EXPECT_EQ(raised, (QStringList{"nl-ams", "us-nyc"}));
    EXPECT_EQ(configHost(*storedPersonalConfig()), "us-nyc.localhost");
}

TEST_F(ChosenLocationWithoutEntries, APickIsNotUndoneByAProtectionChangeThatMeetsADeadNode)
{
    QTcpServer silent;
    ASSERT_TRUE(silent.listen(QHostAddress::LocalHost));
    auto &dead = *std::ranges::find(service.catalogue.entries.entries, Catalogue::dead, &VPNEntry::group);
    dead.addresses = {QString("127.0.0.1:%1").arg(silent.serverPort())};
    ASSERT_TRUE(connect());
    pass(1s);
    service.accounts.ofDevice("0B7F3E52-51C6-4E0D").group = Catalogue::dead;
    // The service names other resolvers.
    storePersonalConfig(QString(*storedPersonalConfig()).replace("192.0.2.53", "192.0.2.99"));
    start(vpn().reconnectForProtectionChange());
    pass(0.5s);
    pick("us-nyc");
    expectToRestOn("us-nyc");
}

TEST_F(ChosenLocationWithoutEntries, AConnectThatEndsInVainDuringARefusedPickIsTold)
{
    world.vpn.holdsStarts = true;
    press();
    pass(58s, 1s);
    service.troubles = {{.path = "/vpn/location", .delay = 5, .status = 403}};
    pick("us-nyc");
    pass(10s);
    EXPECT_TRUE(vpn().showConnectFailedSheet);
}

TEST_F(ChosenLocationWithoutEntries, ASecondPickDoesNotGetTheConfigurationOfTheFirst)
{
    ASSERT_TRUE(connect());
    pick("de-fra");
    ASSERT_TRUE(passUntil([&] { return coordinator.phase() == LocationSwitchCoordinator::Phase::reconnecting; }));
    pick("us-nyc");
    expectToRestOn("us-nyc");
}

TEST_F(ChosenLocationWithoutEntries, ATunnelRaisedBeforeTheServiceAnsweredIsMoved)
{
    service.troubles = {{.path = "/vpn/location", .delay = 3}};
    pick("us-nyc");
    switchInWidget(true);
    expectToRestOn("us-nyc");
}

TEST_F(ChosenLocationWithoutEntries, APickWhileOffHoldsForALaterStartOfTheWidget)
{
    choose("us-nyc");
    switchInWidget(true);
    expectNothingElseTriedOrBlamed("us-nyc");
    switchOff();

    // The service hears of this one only through the tunnel.
    service.troubles = {{.status = 503}};
    choose("de-fra");
    service.troubles = {};
    switchInWidget(true);
    expectToRestOn("de-fra");
}

TEST_F(ChosenLocationWithoutEntries, ASwitchThatAnEarlierRunLeftUnfinishedEndsAtItsLocation)
{
    await(locations.selectLocation("us-nyc", false));
    // What only that run knew.
    locations.configsStaleSinceLocationChange = false;
    DesiredState::setSwitchedOff(false);
    AppGroup::defaults().set("vpnLocationSwitchInFlightAt", world.clock.now());
    vpn().recovery().resumeInterruptedStart();
    expectNothingElseTriedOrBlamed("us-nyc");
}

TEST_F(ChosenLocationWithoutEntries, AStandInNodeEndsWithItsBurst)
{
    world.vpn.onStart = [this, rise = world.vpn.onStart](TestVPN::Start start) -> Task<> {
        if (!refusing.isEmpty())
            vpn().entries().node.replaceBy({"de-fra.localhost", 443});
        co_await rise(start);
    };
    refusing = {"nl-ams", "de-fra"};
    press();
    ASSERT_TRUE(passUntil([&] { return !raised.isEmpty(); }));
    ASSERT_TRUE(passUntil([&] { return vpn().connectGaveUp.get(); }));
    refusing.clear();
    ASSERT_TRUE(connect());
    EXPECT_EQ(raised.last(), "nl-ams");
}

TEST_F(ChosenLocationWithoutEntries, ThePanelFollowsATunnelThatTheExtensionMoved)
{
    ASSERT_TRUE(connect());
    pass(1s);
    TunnelConfigFile::write("trusttunnel://ann:secret@de-fra.localhost:443");
    PlannedTeardown::mark();
    world.vpn.drop();
    pass(10s);
    ASSERT_EQ(raised.last(), "de-fra");
    EXPECT_EQ(locations.connectedLocationLabel().value().group, "de-fra");
}

TEST_F(ConnectionTest, AFetchThatFailsOnceCostsNoFirstConnectItsLocation)
{
    VPNEntries::shared().enabled = false;
    vpn();
    auto &locations = VPNLocationService::shared();
    await(locations.loadLocations());
    await(locations.selectLocation("us-nyc", false));
    service.troubles = {{.path = "/vpn/config", .status = 503}};
    service.answered = [this] {
        if (service.asked("/vpn/config") > 0)
            service.troubles = {};
    };
    ASSERT_TRUE(connect());
    EXPECT_EQ(configHost(appGroupZuriruConfig()), "us-nyc.localhost");
}

TEST_F(ChosenLocationWithoutEntries, ADeadLocationIsForgottenOnlyWhenTheServiceGivesAnother)
{
    choose("us-nyc");
    ASSERT_TRUE(connect());
    service.troubles = {{.status = 503}};
    outcome(vpn().config().leaveDeadLocation());
    expectToRestOn("us-nyc");
    service.troubles = {};
    outcome(vpn().config().leaveDeadLocation());
    pass(40s, 1s);
    EXPECT_EQ(locations.explicitSelection(), std::nullopt);
}

TEST_F(ChosenLocationWithoutEntries, IsForgottenWhenItFailsAndTheServiceGivesAnotherNode)
{
    choose("us-nyc");
    refusing = {"us-nyc"};
    const auto replacement = service.configLink(service.accounts.ofDevice("pc"), service.catalogue.entryFor("nl-ams"));
    world.vpn.onStart = [replacement, rise = world.vpn.onStart](TestVPN::Start start) -> Task<> {
        // The extension has asked.
        PendingAssignment::store(replacement, "evacuation");
        co_await rise(start);
    };
    ASSERT_TRUE(connect());
    EXPECT_EQ(raised.last(), "nl-ams");
    pass(31s);
    EXPECT_EQ(locations.explicitSelection(), std::nullopt);
}

} // namespace
