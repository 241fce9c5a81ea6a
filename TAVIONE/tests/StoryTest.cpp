// Random stories of a person and their surroundings, held against what the connection promises:
//
//   A. Who wished to be connected is connected, on the way, or told.
//   B. The chosen location is kept until it was tried and lost on a network that worked.
//   C. Off is off, and an account's tunnel ends with it.
//   D. What the pages say is in force in the tunnel.
//   E. The service account never passes for the person's VPN.
//
// STORY_SEED names the first seed and STORY_COUNT how many follow from it. A failure prints its story; with STORY_LOGS,
// a folder, it also leaves its whole log there.

#include "Platform/testing/TestNotifications.h"
#include "StatusWidget/control/TunnelSwitch.h"
#include "TAVICore/account/CompleteSignIn.h"
#include "TAVICore/brand/ServiceAccount.h"
#include "TAVICore/catalogue/VPNEntries.h"
#include "TAVICore/configurations/SubscriptionStore.h"
#include "TAVICore/network/NetworkMonitor.h"
#include "TAVICore/protection/DNSProtectionZuriruRules.h"
#include "TAVICore/tunnel/DesiredState.h"
#include "TAVICore/tunnel/ServiceChannel.h"
#include "TAVICore/tunnel/TunnelConfigFile.h"
#include "TAVICore/tunnel/TunnelRecords.h"
#include "TAVIONE/configurations/ConfigImport.h"
#include "TAVIONE/configurations/ConfigsViewModel.h"
#include "TAVIONE/connection/channel/ServiceChannel.h"
#include "TAVIONE/connection/config/StoredConfig.h"
#include "TAVIONE/connection/flow/ConnectFlow.h"
#include "TAVIONE/connection/location/LocationSwitchCoordinator.h"
#include "TAVIONE/connection/location/VPNLocationService.h"
#include "TAVIONE/connection/recovery/TunnelRecovery.h"
#include "TAVIONE/locations/VPNLocationModel.h"
#include "TAVIONE/popover/ConnectToggle.h"
#include "TAVIONE/popover/ConnectionModel.h"
#include "TAVIONE/protection/DNSProtectionModel.h"
#include "TAVIONE/settings/Maintenance.h"
#include "TAVIONE/shell/AppMessages.h"
#include "TAVIONE/signin/SignOut.h"
#include "TAVIONE/tests/StoryStage.h"
#include "TAVIONE/tests/StoryTeller.h"
#include "TAVIUIKit/signin/Doors.h"
#include "TAVIWidgetCore/snapshot/VPNWidgetSnapshot.h"
#include "TAVIWidgetCore/snapshot/WidgetLabels.h"

namespace {

constexpr int storiesOfASeed = 3;
/// How long a tunnel may take to go down after it was told to.
constexpr auto grace = 5s;
/// So long nothing may change before the application counts as resting; every watchdog has looked by then.
constexpr auto stillness = 100s;
constexpr auto longestUnrest = 20min;
/// A tunnel that has carried for so long has stood.
constexpr auto standing = 30s;
/// So many starts at one node may follow each other within a minute.
constexpr int mostStarts = 20;

const QStringList groups{"nl-ams", "de-fra", "us-nyc", Catalogue::late, Catalogue::dead};
/// Where a friend's configurations lead.
constexpr auto friendsGroup = "de-fra";
const QStringList people{"ann@example.org", "bob@example.org"};

QString nodeOf(const QString &group)
{
    return group + ".localhost";
}

class Story : public StoryStage, public StoryTeller {
protected:
    void begin()
    {
        for (const auto &email : people) {
            auto &account = service.accounts.ofIdentity(Accounts::email, email, {});
            account.password = "secret";
            account.isKnown = true;
        }
        if (GetParam() % 3 == 1)
            lendRelay();
        if (GetParam() % 6 == 3) {
            loseIPv6();
            note("IPv6 is dead");
        }
        haveRunBefore();
        becomeSomebodyElse();
        Defaults::standard().set("tavi_did_auto_connect_once", true);
        const auto &friends = service.accounts.ofIdentity(Accounts::email, "friend@example.org", {});
        friendsToken_ = friends.configToken;
        friendsSource_ = service.origin() + "/api/vpn/subscription/" + friendsToken_ + "?location=" + friendsGroup;
        if (oneOf({true, false}))
            switchOnWithoutApplication();
        launch();
        VPNEntries::shared().enabled = GetParam() % 3 != 0;
        if (!VPNEntries::shared().enabled)
            VPNEntries::shared().clear();
        note(VPNEntries::shared().enabled ? "a brand with entries" : "a brand without entries");
        if (hasRelay())
            note("one that has a relay");
        routerSwallows = GetParam() % 2 == 0;
        if (routerSwallows)
            swallowWithoutUplink();
        engine.changed = [this] { engineChanged(); };
        wait(oneOf({0s, 5s}));
    }

    void tellOneStory()
    {
        nodes.clear();
        serviceIs = Service::fine;
        for (auto &location : service.catalogue.locations)
            location.isSelectable = true;
        // Who was told of a failure has no wish left that a later story could break.
        hadTrouble_ = wish_ == Wish::on && shown() != VPNStatus::connected;
        note("— all is well again —");
        isMild_ = oneOf({true, false});
        // In a hasty story one thing falls into the other; a slow one gives the watchdogs their time.
        const bool isHasty = oneOf({true, false});
        for (int steps = isHasty ? 16 : 8; steps > 0 && !HasFailure(); --steps) {
            act();
            noteTroubles();
            wait(isHasty ? oneOf<Seconds>({0s, 0s, 0.01s, 0.1s, 0.3s, 0.6s, 1s, 3s, 6s})
                         : oneOf<Seconds>({0s, 0.3s, 1s, 3s, 7s, 15s, 25s, 45s, 70s}));
        }
        if (!isOnline())
            changeNetwork();
        comeToRest();
        if (!HasFailure())
            checkAtRest();
    }

    void TearDown() override
    {
        if (HasFailure())
            print("StoryTest", log);
    }

private:
    enum class Wish { off, on, /** The application has raised a tunnel for a sign-in, and may keep one. */ either };

    // What may happen.

    void act()
    {
        // Somebody who is signed out sees nothing but the doors.
        if (!isSignedIn() && !door_.isRunning() && oneOf({true, true, false}))
            return signIn();
        QList persons{&Story::pressSwitch,
                      &Story::pressWidget,
                      &Story::pick,
                      &Story::pick,
                      &Story::changeProtection,
                      &Story::toggleReconnecting,
                      &Story::changeProtectionTwice,
                      &Story::chooseSource};
        QList others{&Story::spoilNode,  &Story::spoilNode,     &Story::killProcess,     &Story::moveLaptop,
                     &Story::moveLaptop, &Story::closeLocation, &Story::killInReconnect, &Story::restartNode};
        if (!isMild_) {
            persons << &Story::repair;
            persons << &Story::pressSwitch << &Story::changeAccount << &Story::comeBack;
            others << &Story::spoilService << &Story::changeNetwork << &Story::changeNetwork;
        }
        const auto person = oneOf(persons);
        const auto surroundings = oneOf(others);
        // Little can go wrong while the VPN is off.
        if (isSignedIn() && wish_ == Wish::off && oneOf({true, false}))
            return (this->*oneOf({&Story::pressSwitch, &Story::pressSwitch, &Story::pressWidget}))();
        (this->*(isSignedIn() ? oneOf({person, surroundings}) : surroundings))();
    }

    void pressSwitch()
    {
        auto &toggle = ConnectToggle::shared();
        // The switch rests for a moment, and through a change of location.
        if (now() - wishedAt_ < 0.5s || LocationSwitchCoordinator::shared().isSwitching()
            || toggle.displayStatus() == VPNStatus::disconnecting)
            return;
        if (toggle.displayStatus().isDown())
            chooseSource();
        const bool on = toggle.displayStatus().isDown();
        note(on ? "switches on" : "switches off");
        if (on)
            isOnFriends_ = wantsFriends_;
        wish(on ? Wish::on : Wish::off);
        toggle.toggleConnection();
        // The widget is another program: its switch can't overtake this press.
        settle();
    }

    /// Takes a friend's configurations or the account's own; that holds from the next press on.
    void chooseSource()
    {
        wantsFriends_ = oneOf({true, false, false, false});
        auto &store = SubscriptionStore::shared();
        if (wantsFriends_ && store.getImportedSubscriptions().isEmpty())
            start(importSubscription(friendsSource_));
        ConnectionTest::drain();
        const auto imported = store.getImportedSubscriptions();
        wantsFriends_ = wantsFriends_ && !imported.isEmpty();
        ConfigsViewModel().selectProtocol("trusttunnel", wantsFriends_ ? imported.first().id : ownSourceId);
        hasLeftFriends_ = false;
        note(wantsFriends_ ? "chooses a friend's configurations" : "chooses their own configurations");
        // Its messages are read before another program acts on the choice.
        settle();
    }

    void noteReturnToFriends()
    {
        if (!hasLeftFriends_ || !mayLeavePick_ || LocationSwitchCoordinator::shared().isSwitching())
            return;
        wantsFriends_ = chosenSourceId() != ownSourceId;
        isOnFriends_ = ImportedSource::stored().has_value();
    }

    void toggleReconnecting()
    {
        const bool on = !vpn().autoReconnectEnabled;
        note(on ? "wants a dropped connection back" : "wants no dropped connection back");
        vpn().setAutoReconnectEnabled(on);
        // A tunnel that is just being lost isn't brought back then.
        const bool isLost = !isTunnelUp() || engine.node() == restartingNode;
        hadTrouble_ |= !on && isLost && vpn().recovery().drops.wasConnected;
    }

    void pressWidget()
    {
        const auto snapshot = VPNWidgetSnapshot::load();
        if (!snapshot)
            return;
        const bool on = !isActive(world.vpn.status()) && !snapshot->isConnecting;
        note(on ? "switches on in the widget" : "switches off in the widget");
        // Where the VPN should be on already, the application may be about to raise it, or to move it for a pick.
        const bool isRaising =
            wish_ == Wish::on && LocationSwitchCoordinator::shared().isSwitching() && !vpn().recovery().isIdle();
        if (on && !isRaising)
            isOnFriends_ = wish_ == Wish::off ? wantsFriends_ : ImportedSource::stored().has_value();
        wish(on ? Wish::on : Wish::off);
        switchInWidget(on);
        // No second press is so quick that the application hasn't heard of the first.
        settle();
    }

    /// The widget raises what an earlier run has left, and a process may die while the tunnel rises.
    void switchOnWithoutApplication()
    {
        const auto &account = *service.accounts.find(Accounts::email, person_);
        TunnelConfigFile::write(service.configLink(account, service.catalogue.entryFor("")));
        VPNWidgetSnapshot{.fetchedAt = Clock::shared().date()}.save();
        wish_ = Wish::on;
        const auto starting = start(TunnelSwitch::setAndWait(true));
        note("switches on in the widget, without the application");
        if (oneOf({true, true, false}))
            killProcess();
        ASSERT_TRUE(passUntil([&] { return starting.isDone(); }));
        ASSERT_TRUE(starting.result() && isTunnelUp()) << "A: a dead process defeats the widget";
    }

    void pick()
    {
        const auto group = oneOf(groups);
        const auto &locations = VPNLocationService::shared();
        const auto before = locations.lastExplicitPickAt();
        const bool followsAnother = LocationSwitchCoordinator::shared().isSwitching();
        VPNLocationModel().choose(group);
        if (locations.explicitSelection() != group
            || (locations.lastExplicitPickAt() == before && before != Clock::shared().now()))
            return;
        note("picks " + group);
        pick_ = group;
        // A list that closes it may be on its way, and like a press, a pick gives a node that restarts one try.
        mayLeavePick_ =
            !service.catalogue.location(group).isSelectable.value_or(true) || restartingNode == nodeOf(group);
        notificationsAtPick_ = TestNotifications::shared().shown.size();
        // A pick leaves the friend's configurations, until it is taken back.
        hasLeftFriends_ = isOnFriends_ || wantsFriends_ || (hasLeftFriends_ && followsAnother);
        isOnFriends_ = wantsFriends_ = false;
    }

    void changeProtection()
    {
        auto &model = DNSProtectionModel::shared();
        if (!model.isAvailable()) {
            note("opens the protection");
            model.load();
            return;
        }
        const auto kind = oneOf({DNSProtectionCategory::ads, DNSProtectionCategory::trackers});
        if (oneOf({true, false})) {
            note("toggles " + textOf(kind));
            model.toggle(kind, !model.isOn(kind));
        } else {
            note("allows a site");
            model.addException(QString("site%1.example").arg(story_.size()));
        }
    }

    /// Toggles two kinds in a row, where the service is reached only through the tunnel.
    void changeProtectionTwice()
    {
        auto &model = DNSProtectionModel::shared();
        // A closed location is about to be left. Without entries a reconnect goes to whatever node the service names.
        const auto isClosed = [this](const VPNLocation &it) {
            return it.isSelectable == false && nodeOf(it.group) == engine.node();
        };
        const bool isSpared = (canWalk() ? !nodes.contains(engine.node()) : nodes.isEmpty())
            && std::ranges::none_of(service.catalogue.locations, isClosed);
        const bool isCalm = shown() == VPNStatus::connected && carries() && isSpared && restartingNode.isEmpty()
            && now() - changedAt_ > grace && !LocationSwitchCoordinator::shared().isSwitching()
            && !Maintenance::shared().isRepairing;
        if (!model.isAvailable() || !isCalm)
            return changeProtection();
        note("toggles ads and trackers while the service is blocked");
        const auto serviceWas = std::exchange(serviceIs, Service::blocked);
        const bool hadTrouble = hadTrouble_;
        const auto taken = [this] { return events("dns_protection_toggle").size(); };
        const auto both = taken() + 2;
        for (const auto kind : {DNSProtectionCategory::ads, DNSProtectionCategory::trackers}) {
            model.toggle(kind, !model.isOn(kind));
            wait(oneOf<Seconds>({0s, 0.3s, 1s, 3s}));
        }
        for (const auto end = now() + 2min; taken() < both && now() < end;)
            wait(1s);
        EXPECT_GE(taken(), both) << "D: a change is lost";
        serviceIs = serviceWas;
        hadTrouble_ = hadTrouble;
    }

    void comeBack()
    {
        note("comes back to the application");
        post(AppDidBecomeActive{});
    }

    /// The service is silent, and where the channel doesn't rise either, all that remains is what was there before.
    void repair()
    {
        if (wish_ != Wish::on || shown() != VPNStatus::connected || isOnChannel())
            return;
        serviceIs = oneOf({Service::blocked, Service::down});
        nodes[Catalogue::address] = {oneOf({Node::hangs, Node::fails, Node::drops})};
        note("has a silent service repaired");
        Maintenance::shared().repair();
        settle();
    }

    void changeAccount()
    {
        wish(Wish::off);
        pick_.reset();
        isOnFriends_ = wantsFriends_ = hasLeftFriends_ = false;
        if (oneOf({true, false})) {
            note("signs out");
            signOut();
        } else {
            note("is merged into another account");
            becomeSomebodyElse();
        }
    }

    void becomeSomebodyElse()
    {
        person_ = people.value(people.indexOf(person_) + 1, people.first());
        Call call{.body = {{"deviceId", SharedAuthKeychain::getOrCreateDeviceId()}}};
        const auto reply = service.accounts.enter(*service.accounts.find(Accounts::email, person_), call);
        await(completeSignIn(reply, SignInWay::merge, {}));
    }

    void signIn()
    {
        note("signs in as " + (person_ = oneOf(people)));
        // It may raise a new channel in the place of the last one, between two looks.
        channelSince_ = now();
        door_ = start([email = person_]() -> Task<> { co_await doors::withPassword(email, "secret").ended(); });
    }

    void spoilNode()
    {
        // In a mild story nothing else would make the person's own node go.
        const bool isAny = engine.document.isEmpty() || (!isMild_ && oneOf({true, false}));
        const auto node = isAny ? nodeOf(oneOf(groups)) : engine.node();
        NodeTrouble trouble{oneOf({Node::hangs, Node::fails, Node::isSilent})};
        const bool isAll = !isMild_ && oneOf({true, false, false, false, false});
        if (oneOf({true, false, false}))
            trouble = {Node::fails, oneOf<Seconds>({4s, 9s, 15s})};
        if (oneOf({true, false, false}))
            trouble = {Node::drops, oneOf<Seconds>({2s, 25s, 150s})};
        note((isAll ? "every node" : node)
             + std::array{" hangs", " fails", " is silent", " drops its tunnels"}[int(trouble.kind)]
             + (trouble.after > 0s ? QString(" after %1 s").arg(trouble.after.count()) : ""));
        if (isMild_)
            nodes.clear();
        nodes[node] = trouble;
        for (const auto &entry : isAll ? service.catalogue.entries.entries : QList<VPNEntry>())
            nodes[entry.name] = trouble;
    }

    void spoilService()
    {
        serviceIs = oneOf({Service::fine, Service::slow, Service::blocked, Service::blocked, Service::down});
        note(QString("the service is ") + std::array{"fine", "slow", "blocked", "down"}[int(serviceIs)]);
    }

    void changeNetwork()
    {
        const bool wasOnline = isOnline();
        uplink_.stop();
        isShortOutage_ = false;
        setUplink(!wasOnline || oneOf({true, true, false}));
        if (const bool hasNetwork = !wasOnline || !hasUplink; hasNetwork != hasPath())
            setNetwork(hasNetwork);
        note(!wasOnline ? "the network is back" : hasUplink ? "the network goes" : "the uplink goes");
    }

    /// What lies behind the new network may come late.
    void moveLaptop()
    {
        using enum NetworkInterface::Type;
        auto path = Network::shared().path.get();
        if (!path.isSatisfied())
            return;
        path.interfaces.first().type = path.interfaces.first().type == WiFi ? oneOf({Wired, Cellular}) : WiFi;
        world.network.path = path;
        reachesEntries = !hasRelay() || oneOf({true, false});
        const auto delay = oneOf<Seconds>({0s, 1s, 4s, 8s});
        note(QString("moves to %1, whose uplink comes after %2 s%3")
                 .arg(displayName(path.interfaces.first().type))
                 .arg(delay.count())
                 .arg(reachesEntries ? "" : "; only the relay works there"));
        isShortOutage_ = (hasUplink && canWalk()) || (shown() == VPNStatus::connected && now() - changedAt_ > standing);
        setUplink(false);
        uplink_ = Clock::shared().after(delay, [this] { setUplink(true); });
    }

    void closeLocation()
    {
        auto &location = *std::ranges::find(service.catalogue.locations, oneOf(groups), &VPNLocation::group);
        note(location.group + " goes into maintenance");
        location.isSelectable = false;
        location.unselectableReason = "maintenance";
        start(VPNLocationService::shared().loadLocations());
        mayLeavePick_ |= pick_ == location.group;
    }

    void killProcess()
    {
        const bool isService = oneOf({true, false});
        // It costs one of the five attempts that lead past a node in trouble.
        hadTrouble_ |= (application && !vpn().autoReconnectEnabled) || !nodes.isEmpty();
        note(isService ? "the VPN service is killed" : "the extension is killed");
        kill(isService ? &TestVPN::killService : &TestVPN::killExtension);
    }

    void killInReconnect()
    {
        // Nobody moves a tunnel that is just being ended.
        if (shown() != VPNStatus::connected || isOnChannel() || wish_ == Wish::off)
            return;
        note("the application reconnects");
        holdsStarts = true;
        start(vpn().flow().reconnect("story"));
        for (int looks = 0; looks < 12 && (isTunnelUp() || engine.document.isEmpty()); ++looks)
            wait(0.25s);
        holdsStarts = false;
        killProcess();
    }

    void restartNode()
    {
        if (!isTunnelUp())
            return;
        note(engine.node() + " restarts");
        hadTrouble_ |= !vpn().autoReconnectEnabled;
        // Without entries the tunnel asks the service for another node at once, and gets one. One that restarts again
        // and again counts as dropping its tunnels.
        mayLeavePick_ |= !VPNEntries::shared().enabled || now() - restartedAt_ < 1min;
        restartedAt_ = now();
        restartingNode = engine.node();
        restart_ = Clock::shared().after(0.5s, [this] { restartingNode.clear(); });
    }

    // What is remembered of it.

    void wish(Wish wish)
    {
        wish_ = wish;
        wishedAt_ = now();
        hadTrouble_ = false;
        isShortOutage_ &= canWalk() && !isOnFriends_;
        notifications_ = TestNotifications::shared().shown.size();
        // A press gives each node one try, and only a tunnel that was up waits for one that restarts.
        mayLeavePick_ |= wish == Wish::on && pick_ && restartingNode == nodeOf(*pick_);
    }

    static bool canWalk() { return VPNEntries::shared().enabled && VPNEntries::shared().current(); }

    void engineChanged()
    {
        if (isOnChannel() && !isSignedIn() && door_.isRunning())
            wish(Wish::either);
        noteTroubles();
        if (engine.document.isEmpty())
            return;
        starts_ << std::pair(now(), engine.node());
        starts_.removeIf([](const auto &start) { return now() - start.first > 1min; });
        EXPECT_LE(std::ranges::count(starts_, engine.node(), [](const auto &start) { return start.second; }),
                  mostStarts)
            << "A: start after start at " << qPrintable(engine.node());
    }

    void noteTroubles()
    {
        // A start that has hung may go on now, and fail at once.
        const auto node = engine.node();
        layTroubles();
        const bool isDead = node == nodeOf(Catalogue::dead);
        const bool isHarmless = canWalk() && isMild_ && vpn().autoReconnectEnabled;
        hadTrouble_ |= (!nodes.isEmpty() && !isHarmless) || serviceIs != Service::fine
            || (!hasUplink && !isShortOutage_) || (isDead && !canWalk())
            || (isOnFriends_ && (nodes.contains(nodeOf(friendsGroup)) || !reachesEntries))
            || (!isOnline() && !vpn().autoReconnectEnabled);
        const auto trouble = nodes.value(node, {Node::drops, standing});
        const bool isTried =
            pick_ && node == nodeOf(*pick_) && (trouble.kind != Node::drops || trouble.after < standing);
        // A relay that has lately failed another node comes after the direct ways to other locations.
        const bool isRelayed = hasRelay() && VPNEntries::shared().recentlyFailedRelay().isEmpty();
        mayLeavePick_ |= isOnline() && (isTried || (pick_ == Catalogue::dead && !isRelayed));
        // Without entries only the service knows the way to a location: a pick that it doesn't answer is taken back,
        // and for a node in trouble it names another.
        mayLeavePick_ |=
            !canWalk() && (serviceIs != Service::fine || !isOnline() || !carriesTraffic || !nodes.isEmpty());
        noteReturnToFriends();
    }

    // The promises.

    void checkAlways()
    {
        if (wish_ == Wish::off && now() - wishedAt_ > grace)
            ASSERT_FALSE(isTunnelUp()) << "C: a tunnel is up against the wish";
        if (isOnFriends_ && isTunnelUp() && !isOnChannel())
            ASSERT_EQ(engine.setting("password"), friendsToken_) << "B: the friend's configurations are left";
        if (!isOnChannel() || !isTunnelUp() || world.vpn.status() != TunnelStatus::connected) {
            channelSince_ = now();
            return;
        }
        ASSERT_LT(now() - channelSince_, serviceChannelWindow + 30s) << "E: the channel outlives its window";
        ASSERT_TRUE(vpn().isOnServiceChannel()) << "E: the channel is taken for the person's tunnel";
        ASSERT_EQ(ConnectionModel().connectedLocationLabel(), "") << "E: the panel names a location";
        ASSERT_FALSE(appliedLocationLabel()) << "E: the widget names a location";
        if (!engine.setting("included_routes").contains("0.0.0.0/0"))
            ASSERT_NE(shown(), VPNStatus::connected) << "E: a channel for the service alone shows as on";
        else
            ASSERT_FALSE(vpn().channel().carriesOnlyTheService()) << "E: the channel for the service carries all";
    }

    void checkAtRest()
    {
        const bool isOn = shown() == VPNStatus::connected;
        if (wish_ == Wish::on && !isOn) {
            ASSERT_TRUE(hadTrouble_) << "A: off, though nothing stood in the way";
            // No window is open that could tell.
            ASSERT_GT(TestNotifications::shared().shown.size(), notifications_) << "A: off without a word";
        }

        ASSERT_TRUE(isOn || vpn().recovery().isIdle()) << "A: off, though a tunnel counts as on its way";

        const auto &locations = VPNLocationService::shared();
        if (pick_ && !mayLeavePick_) {
            ASSERT_EQ(locations.explicitSelection().value_or("none"), *pick_) << "B: the choice is dropped";
            ASSERT_TRUE(!isOn || isOnFriends_ || engine.node() == nodeOf(*pick_))
                << "B: the tunnel is at " << qPrintable(engine.node());
        } else if (pick_ && isOn && !isOnFriends_ && !locations.explicitSelection()
                   && VPNLocationService::closedChoice() != pick_) {
            ASSERT_TRUE(wasTold(service.catalogue.location(*pick_).city)) << "B: the choice is dropped without a word";
        }

        if (wish_ == Wish::off) {
            ASSERT_TRUE(vpn().displayStatus().isDown()) << "C: shown as on";
            ASSERT_EQ(world.vpn.status(), TunnelStatus::disconnected) << "C";
            ASSERT_FALSE(world.vpn.profiles().first().isOnDemandEnabled) << "C: on-demand is armed";
        }
        ASSERT_FALSE(isServiceAccountConfig(world.vpn.profiles().first().configuration.value("config")))
            << "E: the profile keeps the channel";
        ASSERT_FALSE(vpn().isOnServiceChannel()) << "E: the channel's marks stay";
        if (isOn)
            checkTunnel();
    }

    void checkTunnel()
    {
        ASSERT_EQ(world.vpn.profiles().first().isOnDemandEnabled, vpn().autoReconnectEnabled)
            << "A: who would raise the tunnel again?";
        const auto &account = *service.accounts.find(Accounts::email, person_);
        ASSERT_EQ(engine.setting("password"), isOnFriends_ ? friendsToken_ : account.configToken)
            << "C: the tunnel is another account's";

        const auto named = VPNLocationService::shared().connectedLocationLabel();
        // The service's own address may stand in for a node, and is in no location.
        const auto node = engine.node() == Catalogue::address ? "none" : engine.node();
        ASSERT_EQ(named ? nodeOf(named->group) : "none", node) << "D: the panel names another location";
        if (const auto &state = DNSProtectionModel::shared().state()) {
            const auto said = DNSProtectionZuriruRules::tomlLines(DNSProtectionZuriruRules::rules(*state));
            ASSERT_EQ(
                engine.document.split('\n').filter(QRegularExpression("^dns_filter_(off_codes|exceptions)")).join('\n'),
                said.trimmed())
                << "D: the tunnel has other rules than the page";
        }
    }

    bool wasTold(const QString &name) const
    {
        const auto news = TestNotifications::shared().shown.mid(notificationsAtPick_);
        return std::ranges::any_of(news, [&](const Notification &it) { return (it.title + it.body).contains(name); });
    }

    // Time.

    void wait(Seconds duration, Seconds step = 0.25s)
    {
        for (const auto end = now() + duration; !HasFailure() && now() < end - 1ms;) {
            layTroubles();
            pass(std::min(step, end - now()), step);
            noteTroubles();
            const auto state = QString("shown %1, tunnel %2%3")
                                   .arg(vpn().displayStatus().label(), isTunnelUp() ? engine.node() : "none",
                                        isTunnelUp() && !carries() ? " (silent)" : "");
            if (std::exchange(state_, state) != state) {
                changedAt_ = now();
                note("    " + state);
            }
            if (shown() == VPNStatus::connected && carries() && now() - changedAt_ > grace
                && !LocationSwitchCoordinator::shared().isSwitching())
                notifications_ = TestNotifications::shared().shown.size();
            // A tunnel that was given up makes way for the next choice.
            if (vpn().connectGaveUp)
                isOnFriends_ = wantsFriends_;
            checkAlways();
        }
    }

    /// Resting is being off without a tunnel and without a recovery, which is silent while it pauses, or being on with
    /// one of the person's own that carries.
    void comeToRest()
    {
        const auto isSound = [this] {
            return shown() == VPNStatus::connected
                ? carries() && !isOnChannel()
                : vpn().displayStatus().isDown() && !isTunnelUp() && !vpn().recovery().drops.isAutoReconnectInProgress;
        };
        const auto began = changedAt_ = now();
        while (!HasFailure() && !(isSound() && now() - changedAt_ >= stillness)) {
            ASSERT_LT(now() - began, longestUnrest) << "A: never at rest; " << qPrintable(state_);
            wait(2s, now() - changedAt_ > 10s ? 1s : 0.25s);
        }
    }

    bool isOnChannel() const { return isServiceAccountConfig(engine.document); }

    QString state_;
    Seconds changedAt_ = now(), channelSince_ = now();

    /// At most one node is in trouble, and the service in none: nobody with other entries is to notice much of it.
    bool isMild_ = false;

    QString person_;
    Task<> door_;
    Wish wish_ = Wish::off;
    Seconds wishedAt_{};
    /// How many notifications there were before the latest trouble.
    qsizetype notifications_ = 0;
    /// Since the wish, something has been wrong that may defeat a connect. A missing network and a kill may not.
    bool hadTrouble_ = false;
    /// The location that the person has picked.
    std::optional<QString> pick_;
    /// The pick has failed on a network that worked: it may be dropped, but not without a word.
    bool mayLeavePick_ = false;
    qsizetype notificationsAtPick_ = 0;
    /// The uplink comes late after a move to another network, which a tunnel that stood survives, and a press that may
    /// walk over the entries.
    bool isShortOutage_ = false;
    /// When and at which node the engine was started within the last minute.
    QList<std::pair<Seconds, QString>> starts_;
    /// The VPN was switched on with a friend's configurations; they are chosen for the next time; a pick has left them.
    bool isOnFriends_ = false, wantsFriends_ = false, hasLeftFriends_ = false;
    QString friendsSource_, friendsToken_;
    Timer uplink_, restart_;
    Seconds restartedAt_ = now() - 1min;
};

} // namespace

TEST_P(Story, KeepsThePromises)
{
    begin();
    for (int stories = 0; stories < storiesOfASeed && !HasFailure(); ++stories)
        tellOneStory();
}

INSTANTIATE_TEST_SUITE_P(Seed, Story, StoryTeller::seeds(), testing::PrintToStringParamName());
