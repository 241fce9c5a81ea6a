#include "TAVIONE/connection/flow/ConnectFlow.h"

#include "Platform/defaults/Defaults.h"
#include "Platform/files/Files.h"
#include "Platform/process/Program.h"
#include "Platform/tasks/Timing.h"
#include "Platform/testing/FullDisk.h"
#include "Platform/testing/TestVPN.h"
#include "Platform/texts/Texts.h"
#include "TAVICore/api/APIError.h"
#include "TAVICore/brand/AppGroup.h"
#include "TAVICore/brand/BrandConfig.h"
#include "TAVICore/catalogue/VPNEntries.h"
#include "TAVICore/configurations/SubscriptionStore.h"
#include "TAVICore/events/AnomalyReporter.h"
#include "TAVICore/network/ClientPublicIP.h"
#include "TAVICore/tunnel/DesiredState.h"
#include "TAVICore/tunnel/ProfileDocument.h"
#include "TAVICore/tunnel/TrustZuriruConfig.h"
#include "TAVICore/tunnel/TunnelConfigFile.h"
#include "TAVIONE/connection/VPNManagerError.h"
#include "TAVIONE/connection/config/PersonalConfig.h"
#include "TAVIONE/connection/flow/TrustZuriruService.h"
#include "TAVIONE/connection/location/LocationSwitchCoordinator.h"
#include "TAVIONE/connection/location/UserGeoRefresher.h"
#include "TAVIONE/connection/location/VPNLocationService.h"
#include "TAVIONE/tests/ConnectionTest.h"

namespace {

QString linkTo(const QString &host)
{
    return "trusttunnel://ann:secret@" + host + ":443";
}

class ConnectFlowTest : public ConnectionTest {
protected:
    ConnectFlowTest()
    {
        AnomalyReporter::shared().sink = [this](const QString &name, const auto &) { anomalies << name; };
    }

    QString lastDocument() const { return world.vpn.starts.last().profile.configuration["config"]; }
    QString lastSource() const { return events("config_received").last().context["cfgFrom"].toString(); }
    void switchOff()
    {
        vpn().disconnect(true);
        pass(6s, 1s);
    }

    QStringList anomalies;
};

} // namespace

TEST_F(ConnectFlowTest, TheFirstConnectFetchesAndTheNextNeedsNoService)
{
    ASSERT_TRUE(connect());
    const auto password = VPNEntries::shared().current()->credentials->password;
    EXPECT_EQ(lastSource(), "fetch");
    EXPECT_FALSE(lastDocument().contains(password));
    EXPECT_TRUE(ProfileDocument::readFrom(world.vpn.starts.last().profile.configuration)->contains(password));
    EXPECT_TRUE(world.vpn.profiles().first().isOnDemandEnabled);
    EXPECT_EQ(events("zuriru_config_facts").last().context["addresses"], 1);
    EXPECT_GT(events("zuriru_config_facts").last().context["upstreamTimeoutMs"].toInt(), 7000);

    switchOff();
    EXPECT_EQ(shown(), VPNStatus::disconnected);
    EXPECT_FALSE(world.vpn.profiles().first().isOnDemandEnabled);
    EXPECT_EQ(DesiredState::get(), false);

    service.troubles = {{.path = "/vpn/config", .status = 503}};
    ASSERT_TRUE(connect());
    EXPECT_EQ(lastSource(), "entries");
    EXPECT_FALSE(lastDocument().contains(password));
    EXPECT_TRUE(ProfileDocument::readFrom(world.vpn.starts.last().profile.configuration)->contains(password));
    EXPECT_TRUE(appGroupZuriruConfig().contains("entry=1"));
    EXPECT_FALSE(appGroupZuriruConfig().contains(password));
    EXPECT_FALSE(logged(password));
}

TEST_F(ConnectFlowTest, APressJoinsTheSameWishAndOvertakesAnotherAndAllOthersYield)
{
    service.troubles = {{.path = "/vpn/config", .delay = 2}};
    const auto first = press();
    pass(0.5s);
    const auto again = press();
    EXPECT_FALSE(outcome(press({.automatic = true})));
    EXPECT_FALSE(outcome(press({.isFollowUp = true})));
    EXPECT_TRUE(outcome(first));
    EXPECT_TRUE(outcome(again));
    EXPECT_EQ(world.vpn.starts.size(), 1);

    switchOff();
    VPNEntries::shared().clear();
    const auto overtaken = press();
    pass(0.5s);
    const auto waiting = press({.profileSubscriptionUrl = linkTo("192.0.2.1")});
    const auto last = press({.profileSubscriptionUrl = linkTo("192.0.2.2")});
    EXPECT_TRUE(outcome(last));
    EXPECT_FALSE(overtaken.result());
    EXPECT_FALSE(waiting.result());
    pass(5s);
    EXPECT_EQ(shown(), VPNStatus::connected);
    EXPECT_EQ(world.vpn.starts.size(), 2);
    EXPECT_TRUE(lastDocument().contains("192.0.2.2:443"));
}

TEST_F(ConnectFlowTest, AnAttemptThatIsCalledOffLeavesNoTrace)
{
    Task<bool> connecting;
    const std::function<void()> endings[] = {
        [&] { vpn().disconnect(true); },
        [&] { connecting.cancel(); },
        [&] { switchInWidget(false); },
    };
    // An answer, and a failure that would lead on to the fallbacks.
    for (const auto status : {std::optional(503), std::optional<int>()}) {
        for (const auto &callOff : endings) {
            service.troubles = {{.path = "/vpn/config", .delay = 2, .status = status}};
            connecting = press();
            pass(1s);
            ASSERT_EQ(shown(), VPNStatus::connecting);
            callOff();
            pass(60s, 1s);
            EXPECT_FALSE(connecting.result());
            EXPECT_EQ(shown(), VPNStatus::disconnected);
        }
    }
    EXPECT_TRUE(world.vpn.starts.isEmpty());
    EXPECT_FALSE(TunnelConfigFile::read());
    EXPECT_FALSE(vpn().showPersonalConfigSheet || vpn().showConnectFailedSheet);
    EXPECT_EQ(anomalies, QStringList());
}

TEST_F(ConnectFlowTest, ASwitchOffAtAnyTurnOfTheLoopWins)
{
    ASSERT_TRUE(connect());
    switchOff();
    // The background refreshes would only slow this down.
    service.troubles = {{.silent = true}};
    for (const bool inWidget : {false, true}) {
        for (int turns = 0; turns < 24; ++turns) {
            std::function<void(int)> later = [&](int left) {
                if (left > 0)
                    Loop::later([&later, left] { later(left - 1); });
                else if (inWidget)
                    switchInWidget(false);
                else
                    vpn().disconnect(true);
            };
            const auto watch = vpn().status.observe([&, isDone = false](const VPNStatus &status) mutable {
                if (status == VPNStatus::connecting && !std::exchange(isDone, true))
                    later(turns);
            });
            press({.profileSubscriptionUrl = linkTo("192.0.2.1")});
            pass(6s, 3s);
            ASSERT_EQ(shown(), VPNStatus::disconnected) << turns << inWidget;
            ASSERT_EQ(world.vpn.status(), TunnelStatus::disconnected) << turns << inWidget;
        }
    }
    // The last ones came after the start.
    EXPECT_GT(world.vpn.starts.size(), 2);
}

TEST_F(ConnectFlowTest, ASwitchOffIsShownAsLongAsThereIsATunnelToEnd)
{
    ASSERT_TRUE(connect());
    world.vpn.holdsStops = true;
    vpn().disconnect(true);
    pass(1s);
    EXPECT_EQ(shown(), VPNStatus::disconnecting);
    world.vpn.finishStop();
    drain();
    EXPECT_EQ(shown(), VPNStatus::disconnected);

    // After a start that failed, and while a connect prepares, there is none.
    world.vpn.failingStarts = {VPNError(VPNError::connectionFailed, "No engine")};
    world.vpn.failingStarts[0].isFinal = true;
    EXPECT_TRUE(outcome(press()));
    ASSERT_TRUE(passUntilShown(VPNStatus::error));
    vpn().disconnect(true);
    EXPECT_EQ(shown(), VPNStatus::disconnected);

    service.troubles = {{.silent = true}};
    press({.profileSubscriptionUrl = service.origin() + "/list"});
    pass(1s);
    ASSERT_EQ(shown(), VPNStatus::connecting);
    vpn().disconnect(true);
    EXPECT_EQ(shown(), VPNStatus::disconnected);
}

TEST_F(ConnectFlowTest, WhileATunnelHangsOnItsWayDownNobodyIsAskedForTheOwnAddress)
{
    UserGeoRefresher::shared().install();
    ASSERT_TRUE(connect());
    world.vpn.holdsStops = true;
    vpn().disconnect(true);
    pass(4s);
    ASSERT_EQ(shown(), VPNStatus::disconnected);
    ClientPublicIP::removeCachedSnapshot();
    outcome(ClientPublicIP::shared().forceDetect());
    EXPECT_FALSE(ClientPublicIP::cachedSnapshot());
}

TEST_F(ConnectFlowTest, ASwitchOffBeforeTheLaunchHasFoundTheTunnelEndsIt)
{
    world.vpn.raise(world.vpn.add({.provider = BrandConfig::current().zuriruBundleID}));
    settle();
    VPNManager::shared().disconnect(true);
    pass(6s, 1s);
    EXPECT_EQ(shown(), VPNStatus::disconnected);
    EXPECT_EQ(world.vpn.status(), TunnelStatus::disconnected);
}

TEST_F(ConnectFlowTest, ATunnelThatRoseWhileTheConnectPreparedIsNotTakenForItsOwn)
{
    ASSERT_TRUE(connect());
    for (const bool isUp : {false, true}) {
        switchOff();
        VPNEntries::shared().clear();
        service.troubles = {{.path = "/vpn/config", .delay = 2}};
        const auto connecting = press();
        pass(1s);
        // On-demand raises the tunnel like this after a drop, on the configuration of the last connect.
        world.vpn.holdsStarts = !isUp;
        world.vpn.holdsStops = true;
        world.vpn.raise();
        drain();
        const auto starts = world.vpn.starts.size();
        EXPECT_TRUE(outcome(connecting));
        world.vpn.holdsStarts = world.vpn.holdsStops = false;
        world.vpn.finishStop();
        EXPECT_TRUE(passUntilShown(VPNStatus::connected, 1s));
        EXPECT_EQ(world.vpn.starts.size(), starts + 1);
        EXPECT_EQ(events("connect_series").last().context["steps"], 1);
    }
}

TEST_F(ConnectFlowTest, AnOlderProfileIsGivenOurExtension)
{
    world.vpn.add({.serverAddress = BrandConfig::current().vpnServerLabel(), .provider = "com.example.older"});
    ASSERT_TRUE(connect());
    EXPECT_EQ(world.vpn.profiles().size(), 1);
    EXPECT_EQ(world.vpn.starts.last().profile.provider, BrandConfig::current().zuriruBundleID);
}

TEST_F(ConnectFlowTest, AStartThatFindsTheTunnelUpIsNoneToWaitForLater)
{
    ASSERT_TRUE(connect());
    await(TrustZuriruService::shared().start(appGroupZuriruConfig(), {}));
    switchInWidget(false);
    pass(5s);
    vpn().disconnect(false);
    EXPECT_EQ(status(), VPNStatus::disconnected);
}

TEST_F(ConnectFlowTest, WithoutEntriesALocationHoldsForTheConnectsAfterItsOwn)
{
    // Those from before count no more.
    ASSERT_TRUE(connect());
    switchOff();
    VPNEntries::shared().enabled = false;
    storePersonalConfig(outcome(vpn().config().fetchVPNConfig("test")).config);
    auto &locations = LocationSwitchCoordinator::shared();
    locations.pick("de-fra");
    pass(1s);
    for (int connects = 0; connects < 2; ++connects) {
        ASSERT_TRUE(connect());
        EXPECT_EQ(vpn().lastAppliedZuriruHost(), "de-fra.localhost") << connects;
        EXPECT_FALSE(TrustZuriruConfig::entryNumber(appGroupZuriruConfig()));
        switchOff();
    }

    // A pick that the service doesn't hear of at once goes with the first fetch that reaches it.
    service.troubles = {{.status = 503}};
    locations.pick("us-nyc");
    pass(10s);
    ASSERT_TRUE(connect());
    switchOff();
    service.troubles = {};
    ASSERT_TRUE(connect());
    EXPECT_EQ(vpn().lastAppliedZuriruHost(), "us-nyc.localhost");
}

TEST_F(ConnectFlowTest, EachRefusalOfTheServiceGivesItsMessageAndEndsTheConnecting)
{
    // With a configuration of their own that is of no use here, the person learns what the service said.
    storePersonalConfig(linkTo("192.0.2.1"));
    const std::pair<Trouble, QString> cases[] = {
        {{.status = 503}, APIError::httpError(503).errorDescription()},
        {{.status = 404}, APIError::httpError(404).errorDescription()},
        {{.status = 200}, localized("connect_reason_no_configuration")},
        {{.cutAfter = 3}, ""},
        {{.silent = true}, ""},
    };
    const auto list = service.origin() + "/api/vpn/subscription/unknown";
    for (auto [trouble, message] : cases) {
        trouble.path = "/api/vpn/subscription";
        service.troubles = {trouble};
        QString shownMessage;
        const auto watch = vpn().status.observe([&](const VPNStatus &status) {
            if (status == VPNStatus::error && shownMessage.isEmpty())
                shownMessage = status.message;
        });
        const auto connecting = press({.profileSubscriptionUrl = list});
        ASSERT_TRUE(passUntil([&] { return connecting.isDone(); }));
        if (!trouble.silent) {
            EXPECT_ANY_THROW(connecting.result());
            EXPECT_FALSE(shownMessage.isEmpty());
            EXPECT_TRUE(shownMessage.contains(message)) << shownMessage.toStdString();
        }
        pass(120s, 2s);
        EXPECT_NE(shown(), VPNStatus::connecting);
        switchOff();
    }
    EXPECT_TRUE(anomalies.contains("config_fetch_failed_own_config_kept"));
    EXPECT_FALSE(logged("subscription/unknown"));
}

TEST_F(ConnectFlowTest, WithoutAnyConfigurationThePersonIsAskedForOne)
{
    for (const Trouble &trouble : {Trouble{.status = 403}, {.silent = true}}) {
        service.troubles = {trouble};
        vpn().showPersonalConfigSheet = false;
        try {
            outcome(press());
            ADD_FAILURE();
        } catch (const VPNManagerError &error) {
            EXPECT_EQ(error.code, VPNManagerError::personalConfigUnavailable);
        }
        EXPECT_TRUE(vpn().showPersonalConfigSheet);
        EXPECT_EQ(vpn().flow().lastConnectConfigFetch->step, "hop1");
        pass(120s, 2s);
        EXPECT_TRUE(vpn().displayStatus().isDown());
        EXPECT_FALSE(vpn().showConnectFailedSheet);
    }
    EXPECT_TRUE(anomalies.contains("config_fetch_failed_gate_refused"));
    EXPECT_TRUE(world.vpn.starts.isEmpty());
}

TEST_F(ConnectFlowTest, ARefusedConfigurationIsToldAsSuchAndCallsForNoChannel)
{
    service.lendServiceAccount();
    for (const auto &[refusal, text] : {std::pair(503, "server_unavailable"), {429, "too_many_requests"}}) {
        service.troubles = {{.path = "/vpn/config", .status = refusal}};
        EXPECT_THROW(outcome(press()), APIError);
        pass(120s, 2s);
        EXPECT_EQ(vpn().displayStatus(), VPNStatus(VPNStatus::error, localized(text)));
        EXPECT_FALSE(vpn().showPersonalConfigSheet || vpn().showConnectFailedSheet);
    }
    EXPECT_TRUE(world.vpn.starts.isEmpty());
}

TEST_F(ConnectFlowTest, TooManyDevicesAreToldOnceAndAsNothingElse)
{
    service.troubles = {{.path = "/vpn/config", .status = 403, .code = "DEVICE_LIMIT_REACHED"}};
    EXPECT_THROW(outcome(press()), APIError);
    pass(60s, 2s);
    EXPECT_EQ(vpn().displayStatus(), VPNStatus(VPNStatus::error, localized("device_limit_reached")));
    EXPECT_TRUE(vpn().deviceLimitBlock.get());
    EXPECT_FALSE(vpn().showPersonalConfigSheet || vpn().showConnectFailedSheet);
    EXPECT_EQ(service.asked("/vpn/config"), 1);
}

TEST_F(ConnectFlowTest, AFailedFetchFallsBackOnTheOwnConfigurationThenOnTheFile)
{
    service.troubles = {{.path = "/vpn/config", .status = 503}};
    Files::replace(*AppGroup::file("vpn_cache_trusttunnel.txt"), linkTo("192.0.2.1").toUtf8());
    ASSERT_TRUE(connect());
    EXPECT_EQ(lastSource(), "file");

    switchOff();
    storePersonalConfig(linkTo("192.0.2.2"));
    VPNLocationService::shared().configsStaleSinceLocationChange = true;
    ASSERT_TRUE(connect());
    EXPECT_EQ(lastSource(), "stale");
    EXPECT_TRUE(VPNLocationService::shared().configsStaleSinceLocationChange);
    EXPECT_EQ(appGroupZuriruConfig(), linkTo("192.0.2.2"));

    switchOff();
    await(VPNLocationService::shared().loadLocations());
    VPNLocationService::shared().recordSelection("us-nyc");
    Files::replace(*AppGroup::file("vpn_cache_trusttunnel.txt"), linkTo("us-nyc.localhost").toUtf8());
    ASSERT_TRUE(connect());
    EXPECT_EQ(lastSource(), "file") << "only that leads to the choice";
}

TEST_F(ConnectFlowTest, TheServiceAccountIsUsedOnlyByThoseWhoPassedTheGate)
{
    Program::shared().settings["ServiceAccountMarkers"] = QJsonArray{"shared-account"};
    const QString link = "trusttunnel://shared-account:word@192.0.2.1:443";
    storePersonalConfig(link);
    EXPECT_FALSE(configText({}));
    SubscriptionStore::shared().addSubscription(link, "Built in", true, true);
    storePersonalConfig(linkTo("192.0.2.2"));
    EXPECT_EQ(SubscriptionStore::shared().getProtectedSubscription()->url, "");

    EXPECT_TRUE(outcome(press({.profileSubscriptionUrl = link})));
    EXPECT_FALSE(lastDocument().contains("shared-account"));
    EXPECT_TRUE(outcome(press({.profileSubscriptionUrl = link, .serviceChannelAuthorized = true})));
    pass(0.25s);
    EXPECT_TRUE(logged("shared-account") && !logged(":word"));
    EXPECT_EQ(events("ondemand_disarmed").last().reason, "bundle_start");
}

TEST_F(ConnectFlowTest, OnlyAFaultOfTheProfileCountsAsAMissingPermission)
{
    ASSERT_TRUE(connect());
    for (const auto code :
         {VPNError::serviceUnavailable, VPNError::configurationStale, VPNError::configurationReadWriteFailed}) {
        switchOff();
        world.vpn.failingCalls["save"] = {code, "It failed"};
        const bool isPermission = code != VPNError::serviceUnavailable;
        QStringList messages;
        const auto watch = vpn().status.observe([&](const VPNStatus &status) { messages << status.message; });
        const auto connecting = press();
        if (isPermission)
            EXPECT_THROW(outcome(connecting), VPNManagerError);
        else
            EXPECT_THROW(outcome(connecting), VPNError);
        EXPECT_TRUE(messages.contains(isPermission ? localized("vpn_permission_denied_message")
                                                   : localized("vpn_service_unavailable")));
        EXPECT_EQ(vpn().requiresVPNPermission, isPermission);
        EXPECT_EQ(vpn().showPermissionMissingNotice, code == VPNError::configurationReadWriteFailed);
        pass(120s, 2s);
        EXPECT_TRUE(vpn().displayStatus().isDown());
        EXPECT_TRUE(VPNEntries::shared().recentlyFailedAt().isEmpty());
    }
}

TEST_F(ConnectFlowTest, OnAFullDiskASwitchOffHoldsAndWhatIsStoredStillConnects)
{
    // The first connect learns the entries, which the later ones use.
    ASSERT_TRUE(connect());
    switchOff();
    ASSERT_TRUE(connect());
    pass(2s);
    ASSERT_TRUE(world.vpn.profiles().first().isOnDemandEnabled);
    const auto stored = appGroupZuriruConfig();

    const FullDisk full;
    switchOff();
    pass(120s, 10s);
    EXPECT_EQ(world.vpn.status(), TunnelStatus::disconnected);
    EXPECT_TRUE(connect());
    EXPECT_EQ(appGroupZuriruConfig(), stored);
    EXPECT_FALSE(logged("NOT written"));

    switchOff();
    QStringList messages;
    const auto watch = vpn().status.observe([&](const VPNStatus &status) { messages << status.message; });
    EXPECT_THROW(outcome(press({.profileSubscriptionUrl = linkTo("192.0.2.1")})), VPNError);
    EXPECT_TRUE(messages.contains(localized("vpn_profile_not_stored")));
    EXPECT_FALSE(vpn().requiresVPNPermission);
    EXPECT_EQ(appGroupZuriruConfig(), stored);
}

TEST_F(ConnectFlowTest, TheWidgetsSwitchCountsThoughTheDiskRefusesItsDefaults)
{
    const auto switchUnstored = [this](bool on) {
        const FullDisk full;
        auto &isRefused = World::shared<DefaultsSuites>().isRefused;
        isRefused = true;
        switchInWidget(on);
        isRefused = false;
        AppGroup::defaults().set(DesiredState::key, !on);
        AppGroup::defaults().set("tavi_user_disabled_vpn", on);
    };
    ASSERT_TRUE(connect());
    pass(2s);
    switchUnstored(false);
    pass(120s, 2s);
    EXPECT_EQ(shown(), VPNStatus::disconnected);
    EXPECT_EQ(world.vpn.starts.size(), 1);

    switchUnstored(true);
    ASSERT_TRUE(passUntilShown(VPNStatus::connected));
    pass(2s);
    EXPECT_TRUE(world.vpn.profiles().first().isOnDemandEnabled);

    switchOff();
    EXPECT_EQ(DesiredState::get(), false) << "with room on the disk again";
}

TEST_F(ConnectFlowTest, ATunnelThatIsReplacedNeitherRisesAgainNorShowsItsEnd)
{
    ASSERT_TRUE(connect());
    pass(1s);
    QList<VPNStatus::State> seen;
    const auto watch =
        vpn().status.observe([&](const VPNStatus &status) { seen << status.state; }, Published<VPNStatus>::SkipRepeats);
    // Longer than a stop holds on-demand back.
    VPNEntries::shared().clear();
    service.troubles = {{.path = "/vpn/config", .delay = 20}};
    const auto connecting = press();
    pass(10s);
    EXPECT_FALSE(world.vpn.profiles().first().isOnDemandEnabled);
    EXPECT_TRUE(outcome(connecting));
    EXPECT_EQ(seen, (QList{VPNStatus::connected, VPNStatus::connecting, VPNStatus::connected}));
    EXPECT_EQ(world.vpn.starts.size(), 2);
}

TEST_F(ConnectFlowTest, ATunnelThatOthersRaiseIsShownAlsoAfterAConnectThatFailed)
{
    ASSERT_TRUE(connect());
    service.troubles = {{.path = "/api/vpn/subscription", .silent = true}};
    const auto connecting = press({.profileSubscriptionUrl = service.origin() + "/api/vpn/subscription/x"});
    pass(2s);
    switchOff();
    switchInWidget(true);
    EXPECT_TRUE(passUntilShown(VPNStatus::connected, 5s));
    switchInWidget(false);
    EXPECT_TRUE(passUntilShown(VPNStatus::disconnected, 1s));
}

TEST_F(ConnectFlowTest, OnlyAPressGoesAheadOfAnotherVPN)
{
    const QHostAddress address("10.8.0.5");
    world.network.all << NetworkInterface{.name = "wg0", .isTunnel = true, .isActive = true, .addresses = {address}};
    const auto own = world.network.sources.get();
    world.network.sources = {address};
    EXPECT_FALSE(outcome(press({.automatic = true})));
    EXPECT_EQ(vpn().foreignVPNNoticeToken, 1);
    EXPECT_TRUE(outcome(press()));
    EXPECT_FALSE(vpn().flow().otherVPNs.isEmpty());

    // A company's network, which carries nothing but its own.
    vpn().disconnect(false);
    pass(5s);
    world.network.sources = own;
    EXPECT_TRUE(outcome(press({.automatic = true})));
}

TEST_F(ConnectFlowTest, AFileThatCantBeWrittenIsNotedAndStopsNothing)
{
    Files::replace(*TunnelConfigFile::path() + "/in the way", "");
    EXPECT_TRUE(connect());
    EXPECT_TRUE(AppGroup::defaults().has("vpnMarkerWriteFailedAt"));
}

TEST_F(ConnectFlowTest, AReconnectOutlivesItsCallerButNotASwitchOff)
{
    ASSERT_TRUE(connect());
    const ReconnectOptions slowly{.whileDown = []() -> Task<> { co_await sleep(2s); }};
    auto moving = start(vpn().flow().reconnect("test", slowly));
    pass(1s);
    moving.cancel();
    EXPECT_TRUE(outcome(moving));
    ASSERT_TRUE(passUntilShown(VPNStatus::connected));

    moving = start(vpn().flow().reconnect("test", slowly));
    pass(1s);
    vpn().disconnect(true);
    EXPECT_FALSE(outcome(moving));
    pass(10s);
    EXPECT_EQ(world.vpn.starts.size(), 2);
    EXPECT_EQ(DesiredState::get(), false);
}

TEST_F(ConnectFlowTest, AnEngineThatSaysNothingIsStartedOnceMore)
{
    ASSERT_TRUE(connect());
    // The new start waits behind a tunnel that doesn't end.
    world.vpn.holdsStops = true;
    EXPECT_TRUE(outcome(press({.profileSubscriptionUrl = linkTo("192.0.2.1")})));
    world.vpn.calls.clear();
    pass(20s);
    EXPECT_EQ(world.vpn.calls.count("start"), 1);
    world.vpn.holdsStops = false;
    world.vpn.finishStop();
    EXPECT_TRUE(passUntilShown(VPNStatus::connected));
}

TEST_F(ConnectFlowTest, AConnectWaitsForNothingButTheNetworkAndTheEngine)
{
    service.catalogue.entries.entries.resize(1);
    ASSERT_TRUE(connect());
    QList<double> costs;
    for (int round = 0; round < 5; ++round) {
        switchOff();
        const auto begun = std::clock();
        const auto watch = vpn().status.observe([&](const VPNStatus &status) {
            if (status == VPNStatus::connected)
                costs << 1000.0 * double(std::clock() - begun) / CLOCKS_PER_SEC;
        });
        press();
        // The clock stands still.
        ASSERT_TRUE(waitUntil([&] { return costs.size() > round; }));
    }
    std::ranges::sort(costs);
    RecordProperty("processorMs", int(costs[costs.size() / 2]));
}
