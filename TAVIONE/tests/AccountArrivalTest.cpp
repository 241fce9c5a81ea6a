// What a tunnel starts with after a sign-in, and what a sign-out leaves, in the application as it is launched.

#include "Platform/desktop/Quitting.h"
#include "Platform/files/Files.h"
#include "Platform/testing/FullDisk.h"
#include "TAVICore/account/AccountMergeAPI.h"
#include "TAVICore/account/AccountMessages.h"
#include "TAVICore/account/CompleteSignIn.h"
#include "TAVICore/account/SignInAPI.h"
#include "TAVICore/catalogue/VPNEntries.h"
#include "TAVICore/credentials/AuthIdentityCache.h"
#include "TAVICore/protection/ProtectionAPI.h"
#include "TAVICore/tunnel/RoutingLists.h"
#include "TAVIONE/account/QRCodeScannerModel.h"
#include "TAVIONE/bypass/BypassSettingsManager.h"
#include "TAVIONE/connection/restricted/RestrictedAreaBootstrap.h"
#include "TAVIONE/protection/DNSProtectionModel.h"
#include "TAVIONE/shell/AppMessages.h"
#include "TAVIONE/signin/SignOut.h"
#include "TAVIONE/tests/FirstRunFixture.h"
#include "TAVIONE/tests/StoryStage.h"
#include "TAVIUIKit/account/IdentityLinks.h"
#include "TAVIUIKit/signin/Doors.h"
#include "VPNService/ProfileStore.h"

namespace {

constexpr auto settingsPath = "/vpn/bypass-settings", protectionPath = "/api/account/protection";
const QStringList builtInZones{"*.ru", "*.su", "*.рф", "*.xn--p1ai"};

/// What a document for the engine says of bypass and protection.
struct Start {
    QStringList bypass;
    QString protection;
};

Start startOf(const QString &document)
{
    static const QRegularExpression list("(?m)^exclusions = \\[([^\\]]*)\\]"), separator("[\",\\s]+"),
        protection("^dns_filter_(off_codes|exceptions)");
    return {list.match(document).captured(1).split(separator, Qt::SkipEmptyParts),
            document.split('\n').filter(protection).join('\n')};
}

/// Its tunnels are raised by the extension's own provider.
class Arrival : public FirstRun {
protected:
    Arrival()
    {
        world.provide(std::make_shared<TunnelEngine>(&engine));
        world.vpn.makeProvider = [](TunnelHost &host) { return std::make_unique<PacketZuriruProvider>(host); };
        engine.changed = [this] {
            if (!engine.document.isEmpty())
                starts << startOf(engine.document);
        };
        Defaults::standard().set("tavi_did_auto_connect_once", true);
        haveRunBefore();
    }
    ~Arrival() override
    {
        world.vpn.killExtension();
        settle();
    }

    /// Launches as a guest whose tunnel is up.
    void begin()
    {
        launch();
        vpn();
        ASSERT_TRUE(connect());
        pass(5s);
    }
    Accounts::Account &account(const QString &name)
    {
        auto &account = service.accounts.ofIdentity(Accounts::email, name + "@example.org", {});
        account.password = "secret";
        account.isKnown = true;
        return account;
    }
    /// Gives the person a site that goes past the tunnel, and one on which ads pass.
    void furnish(const QString &name)
    {
        changeTo(name);
        outcome(api::addDNSProtectionException({name + "-ads.example", true, true}, "en"));
        account(name).bypass = {{"enabled", true}, {"domains", QJsonArray{name + "-direct.example"}}};
    }
    void changeTo(const QString &name)
    {
        account(name);
        signOut();
        pass(6s);
        starts.clear();
        outcome(doors::withPassword(name + "@example.org", "secret"));
    }
    static void expectRulesOf(const QString &name, const Start &start)
    {
        EXPECT_EQ(start.bypass, QStringList{name + "-direct.example"});
        EXPECT_EQ(start.protection,
                  "dns_filter_exceptions = [{ domain = \"" + name + "-ads.example\", ads = true, trackers = true }]");
    }
    static BypassSettingsManager &bypass() { return BypassSettingsManager::shared(); }
    /// What the service has.
    QStringList domainsOf(const QString &name) { return account(name).bypass["domains"].toVariant().toStringList(); }
    bool profileHoldsADocument() { return world.vpn.profiles().value(0).configuration.contains("config"); }

    WatchedEngine engine;
    QList<Start> starts;
};

} // namespace

TEST_F(Arrival, TheFirstTunnelHasTheAccountsOwnRulesAndNoOthers)
{
    begin();
    furnish("ann");
    furnish("bob");
    // Without a probe of the entries, the connect is ready before the answers come.
    VPNEntries::shared().enabled = false;
    service.troubles = {{.path = settingsPath, .delay = 2}, {.path = protectionPath, .delay = 2}};
    for (const QString name : {"bob", "ann"}) {
        changeTo(name);
        ASSERT_TRUE(connect());
        pass(15s);
        ASSERT_EQ(starts.size(), 1);
        expectRulesOf(name, starts.first());
    }
}

TEST_F(Arrival, AMergeOrASilentSignInBringsTheRulesOfTheAccountThatRemains)
{
    begin();
    furnish("bob");
    const auto code = outcome(api::generateMergeQR()).qrData;
    furnish("ann");
    const auto expectNextTunnelOf = [this](const QString &name) {
        starts.clear();
        ASSERT_TRUE(
            passUntil([&] { return lastSignedInUser() == account(name).profile.id && vpn().status->isDown(); }));
        ASSERT_TRUE(connect());
        pass(15s);
        ASSERT_EQ(starts.size(), 1);
        expectRulesOf(name, starts.first());
    };
    VPNEntries::shared().enabled = false;
    service.troubles = {{.path = settingsPath, .delay = 2}, {.path = protectionPath, .delay = 2}};
    changeTo("ann");
    ASSERT_TRUE(connect());

    QRCodeScannerModel entry;
    entry.codeText = code;
    entry.submitCode();
    ASSERT_TRUE(passUntil([&] { return entry.phase() == QRCodeScannerModel::Preview; }));
    entry.confirmMerge();
    expectNextTunnelOf("bob");

    // An account that passes for a guest's is merged away on another device, and its session ends.
    furnish("eve");
    changeTo("eve");
    ASSERT_TRUE(connect());
    AuthIdentityCache::markDeviceOnly();
    service.accounts.merge(account("eve"), account("bob"));
    post(AuthTokenExpired{});
    expectNextTunnelOf("bob");
}

TEST_F(Arrival, ALoadFromBeforeTheSignInDoesNotStandForTheArrival)
{
    begin();
    furnish("ann");
    service.troubles = {{.path = protectionPath, .delay = 1}};
    DNSProtectionModel::shared().load();
    drain();
    CurrentAccount::shared().expire();
    outcome(doors::withPassword("ann@example.org", "secret"));
    ASSERT_TRUE(connect());
    pass(15s);
    ASSERT_EQ(starts.size(), 1);
    expectRulesOf("ann", starts.first());
}

TEST_F(Arrival, WhatCouldNotBeReadBypassesNothingAndComesWithOneReconnect)
{
    begin();
    furnish("ann");
    for (const auto &trouble : {Trouble{.status = 500}, Trouble{.delay = 8}}) {
        service.troubles = {trouble, trouble};
        service.troubles[0].path = settingsPath;
        service.troubles[1].path = protectionPath;
        changeTo("ann");
        press();
        ASSERT_TRUE(passUntil([&] { return !starts.isEmpty(); }, 5s));
        EXPECT_EQ(starts.first().bypass, QStringList());
        if (trouble.status) {
            // A second tunnel, to show that the read is repeated although the first repetition failed too.
            pass(5s);
            vpn().disconnect(true);
            pass(6s);
            starts.clear();
            service.troubles.clear();
            press();
        }
        pass(30s);
        ASSERT_EQ(starts.size(), 2);
        expectRulesOf("ann", starts.last());
        EXPECT_EQ(shown(), VPNStatus::connected);
    }
}

TEST_F(Arrival, WhatTheTunnelDoesNotBringAtFirstIsAskedForUntilItComes)
{
    begin();
    furnish("ann");
    for (const auto *path : {settingsPath, protectionPath}) {
        service.troubles = {{.path = path, .status = 500}};
        changeTo("ann");
        ASSERT_TRUE(connect());
        pass(70s);
        ASSERT_EQ(starts.size(), 1);
        service.troubles.clear();
        pass(70s);
        ASSERT_EQ(starts.size(), 2);
        expectRulesOf("ann", starts.last());
    }
}

TEST_F(Arrival, AsItIsByTheNextRunThatFindsTheTunnelUp)
{
    begin();
    furnish("ann");
    for (const auto *path : {settingsPath, protectionPath}) {
        service.troubles = {{.path = path, .status = 500}};
        changeTo("ann");
        ASSERT_TRUE(connect());
        application.reset();
        launch();
        pass(20s);
        service.troubles.clear();
        pass(70s);
        ASSERT_EQ(starts.size(), 2);
        expectRulesOf("ann", starts.last());
    }
}

TEST_F(Arrival, WhatHangsOutsideTheTunnelComesThroughItAtOnce)
{
    begin();
    furnish("ann");
    service.troubles = {{.path = settingsPath, .direct = true, .silent = true},
                        {.path = protectionPath, .direct = true, .silent = true}};
    changeTo("ann");
    ASSERT_TRUE(connect());
    pass(10s);
    ASSERT_EQ(starts.size(), 2);
    expectRulesOf("ann", starts.last());
}

TEST_F(Arrival, ABlankAnswerGivesTheBuiltInZonesUnlessTheAccountSwitchedAllOffHere)
{
    begin();
    const auto firstListOf = [this](const QString &name) {
        account(name).bypass = {{"enabled", false}};
        changeTo(name);
        EXPECT_TRUE(connect());
        return starts.value(0).bypass;
    };
    EXPECT_EQ(firstListOf("ann"), builtInZones);
    bypass().update({.enabled = false});
    drain();
    EXPECT_EQ(firstListOf("bob"), builtInZones);
    EXPECT_EQ(firstListOf("ann"), QStringList());
    EXPECT_TRUE(bypass().canEdit());

    bypass().update({.zones = {"ru"}});
    drain();
    EXPECT_EQ(firstListOf("ann"), builtInZones);
}

TEST_F(Arrival, ABypassChangeThatTheServiceCouldNotTakeFollowsWhenItCan)
{
    begin();
    furnish("ann");
    changeTo("ann");
    // The request hangs when the tunnel comes up.
    service.troubles = {{.path = settingsPath, .direct = true, .silent = true}};
    bypass().removeDomain("ann-direct.example");
    pass(2s);
    ASSERT_TRUE(connect());
    EXPECT_TRUE(passUntil([&] { return domainsOf("ann").isEmpty(); }, 5s));

    service.troubles = {{.path = settingsPath, .status = 503}};
    bypass().addDomain("new.example");
    pass(5s);
    service.troubles.clear();
    BypassSettingsManager nextRun;
    outcome(nextRun.sync());
    EXPECT_TRUE(passUntil([&] { return domainsOf("ann") == QStringList{"new.example"}; }, 5s));
    const int asked = service.asked(settingsPath);
    outcome(nextRun.sync());
    drain();
    EXPECT_EQ(service.asked(settingsPath), asked);
}

TEST_F(Arrival, WhoSignsOutLeavesTheLastBypassChangesAtTheService)
{
    begin();
    furnish("bob");
    furnish("ann");
    changeTo("ann");
    // The first change is still under way when the second is made.
    service.troubles = {{.path = settingsPath, .delay = 4}};
    bypass().addDomain("first.example");
    drain();
    bypass().addDomain("second.example");
    signOut();
    outcome(doors::withPassword("ann@example.org", "secret"));
    pass(15s);
    const QStringList all{"ann-direct.example", "first.example", "second.example"};
    EXPECT_EQ(domainsOf("ann"), all);
    EXPECT_EQ(bypass().settings().domains, all);

    service.troubles = {{.path = settingsPath, .status = 503}};
    bypass().removeDomain("ann-direct.example");
    pass(5s);
    service.troubles.clear();
    changeTo("bob");
    pass(5s);
    EXPECT_EQ(domainsOf("ann"), all.mid(1));
    EXPECT_EQ(domainsOf("bob"), QStringList{"bob-direct.example"});

    service.troubles = {{.path = settingsPath, .status = 503}};
    bypass().removeDomain("bob-direct.example");
    pass(5s);
    service.troubles.clear();
    const int asked = service.asked(settingsPath);
    signOut(true);
    pass(5s);
    EXPECT_EQ(service.asked(settingsPath), asked);
}

TEST_F(Arrival, TheLastBypassChangesArriveThoughTheTunnelEndsOrThePersonQuits)
{
    begin();
    furnish("ann");
    changeTo("ann");
    service.troubles = {{.delay = 0.5}};
    bypass().addDomain("first.example");
    signOut();
    pass(0.3s);
    world.network.sources = {QHostAddress("10.8.0.2")};
    pass(5s);
    const QStringList all{"ann-direct.example", "first.example", "second.example"};
    EXPECT_EQ(domainsOf("ann"), all.mid(0, 2));

    changeTo("ann");
    pass(5s);
    bypass().addDomain("second.example");
    signOut();
    bool hasEnded = false;
    QObject::connect(&*application, &Launch::ended, [&] { hasEnded = true; });
    Quitting::shared().request();
    ASSERT_TRUE(passUntil([&] { return hasEnded; }));
    EXPECT_EQ(domainsOf("ann"), all);
}

TEST_F(Arrival, ABypassChangeIsSentThoughTheSamePersonSignsInAnew)
{
    begin();
    furnish("ann");
    changeTo("ann");
    pass(5s);
    service.troubles = {{.path = "/user/profile", .delay = 3}};
    bypass().addDomain("new.example");
    pass(0.1s);
    outcome(doors::withPassword("ann@example.org", "secret"));
    pass(15s);
    const QStringList both{"ann-direct.example", "new.example"};
    EXPECT_EQ(domainsOf("ann"), both);
}

TEST_F(Arrival, NobodyWaitsForTheLastBypassChangesOfAnother)
{
    begin();
    furnish("bob");
    furnish("ann");
    changeTo("ann");
    service.troubles = {{.path = settingsPath, .silent = true}};
    bypass().addDomain("new.example");
    signOut();
    pass(1s);
    service.troubles.clear();
    starts.clear();
    outcome(doors::withPassword("bob@example.org", "secret"));
    ASSERT_TRUE(connect());
    pass(15s);
    ASSERT_EQ(starts.size(), 1);
    expectRulesOf("bob", starts.first());
}

TEST_F(Arrival, NoBypassChangeGoesOutWhileItIsUnknownWhoseTheTokenIs)
{
    begin();
    furnish("bob");
    furnish("ann");
    changeTo("ann");
    const auto replaceToken = [this] {
        service.troubles = {{.path = "/user/profile", .status = 503}};
        auto &keychain = KeychainHelper::shared();
        keychain.renewToken(service.accounts.successorOf(*keychain.getToken()));
        post(AuthTokenReplaced{});
        pass(1s);
    };
    const auto compare = [this] {
        service.troubles.clear();
        post(AppDidBecomeActive{});
        pass(5s);
    };
    replaceToken();
    bypass().addDomain("new.example");
    pass(5s);
    EXPECT_EQ(domainsOf("ann"), QStringList{"ann-direct.example"});
    compare();
    const QStringList both{"ann-direct.example", "new.example"};
    EXPECT_EQ(domainsOf("ann"), both);

    // Another device has merged the accounts.
    service.accounts.merge(account("ann"), account("bob"));
    replaceToken();
    bypass().addDomain("newer.example");
    ASSERT_TRUE(connect());
    signOut();
    pass(5s);
    EXPECT_EQ(domainsOf("bob"), QStringList{"bob-direct.example"});
}

TEST_F(Arrival, ABypassChangeGoesOutThoughTheServiceCantSayWhoseTheTokenIs)
{
    begin();
    furnish("ann");
    QStringList sites{"ann-direct.example"};
    // The last one answers without an id.
    for (const int status : {404, 503, 200}) {
        for (const bool leaves : {false, true}) {
            service.troubles.clear();
            changeTo("ann");
            pass(5s);
            service.troubles = {{.path = "/user/profile", .status = status}};
            sites << QString("new-%1.example").arg(sites.size());
            bypass().addDomain(sites.last());
            if (leaves)
                signOut();
            pass(5s);
            EXPECT_EQ(domainsOf("ann"), sites) << status << leaves;
        }
    }
}

TEST_F(Arrival, AChangeIsSentThoughTheComparisonItselfBringsTheNextToken)
{
    begin();
    furnish("ann");
    changeTo("ann");
    setTokenInQuestion(true);
    bypass().addDomain("new.example");
    world.clock.jump(13h);
    // The comparison is answered first.
    service.troubles = {{.path = "/user/profile"}, {.delay = 3}};
    post(AppDidBecomeActive{});
    pass(15s);
    const QStringList both{"ann-direct.example", "new.example"};
    EXPECT_EQ(domainsOf("ann"), both);
}

TEST_F(Arrival, AMergeThatGetsNoAnswerCostsTheOtherAccountNothing)
{
    begin();
    furnish("bob");
    const auto bob = userId();
    // What is asked is done, but nobody hears of it.
    const auto loseAnswers = [this] {
        service.troubles = {{.path = "/auth/login", .cutAfter = 0},
                            {.path = "/auth/qr/authorize", .cutAfter = 0},
                            {.path = "/user/profile", .status = 503}};
    };
    QRCodeScannerModel entry;
    entry.codeText = outcome(api::generateMergeQR()).qrData;
    const QList<std::function<void()>> merges{
        [&] {
            loseAnswers();
            start(mergeAccounts(SignInWay::email, api::mergeWithEmail("bob@example.org", "secret", true)));
        },
        [&] {
            loseAnswers();
            start(doors::withPassword("bob@example.org", "secret"));
        },
        [&] {
            entry.submitCode();
            ASSERT_TRUE(passUntil([&] { return entry.phase() == QRCodeScannerModel::Preview; }));
            loseAnswers();
            entry.confirmMerge();
        },
    };
    for (const auto &merge : merges) {
        signOut(true);
        pass(6s);
        outcome(doors::asGuest());
        pass(5s);
        const auto guest = userId();
        merge();
        const auto device = SharedAuthKeychain::getOrCreateDeviceId();
        ASSERT_TRUE(passUntil([&] { return service.accounts.ofDevice(device).profile.id == bob; }));
        bypass().addDomain("new.example");
        pass(5s);
        EXPECT_EQ(userId(), guest);
        EXPECT_EQ(domainsOf("bob"), QStringList{"bob-direct.example"});

        service.troubles.clear();
        post(AppDidBecomeActive{});
        EXPECT_TRUE(passUntil([&] { return userId() == bob; }));
        pass(5s);
        EXPECT_EQ(domainsOf("bob"), QStringList{"bob-direct.example"});
    }
}

TEST_F(Arrival, AccountsThatWereJoinedElsewhereAreToldApartBeforeAChangeIsSent)
{
    begin();
    for (const auto since : {0h, 25h}) {
        furnish("bob");
        const auto bob = userId();
        furnish("ann");
        changeTo("ann");
        service.accounts.merge(account("ann"), account("bob"));
        world.clock.sleep(since);
        bypass().addDomain("new.example");
        EXPECT_TRUE(passUntil([&] { return userId() == bob; }));
        pass(5s);
        EXPECT_EQ(domainsOf("bob"), QStringList{"bob-direct.example"});
    }
}

TEST_F(Arrival, AChangeIsSentThoughEachReplyBringsANewToken)
{
    begin();
    furnish("ann");
    changeTo("ann");
    service.answered = [] { setTokenInQuestion(true); };
    bypass().addDomain("new.example");
    pass(5s);
    const QStringList both{"ann-direct.example", "new.example"};
    EXPECT_EQ(domainsOf("ann"), both);
}

TEST_F(Arrival, ANewAccountCountsAsReadAlsoAfterARestartAndAnExpiry)
{
    begin();
    signOut();
    service.troubles = {{.path = settingsPath, .status = 500}};
    outcome(doors::withNewAccount("new@example.org", "a long secret", "New"));
    pass(5s);
    EXPECT_TRUE(bypass().canEdit());
    CurrentAccount::shared().expire();
    drain();
    const BypassSettingsManager nextRun;
    EXPECT_FALSE(nextRun.canEdit());
    EXPECT_EQ(RoutingLists::directAccessDomains(), builtInZones);
}

TEST_F(Arrival, ALoadReconnectsOnlyForChangedRulesAndNeverTheServiceChannel)
{
    service.lendServiceAccount();
    begin();
    const auto load = [this](const QString &allowedElsewhere) {
        if (!allowedElsewhere.isEmpty())
            outcome(api::addDNSProtectionException({allowedElsewhere, true, true}, "en"));
        starts.clear();
        DNSProtectionModel::shared().load();
        pass(10s);
        return starts.size();
    };
    bypass().addDomain("next-time.example");
    EXPECT_EQ(load(""), 0);
    EXPECT_EQ(load("a.example"), 1);

    // The channel rises while a reconnect waits for its configuration.
    service.troubles = {{.path = "/vpn/config", .delay = 15}};
    EXPECT_EQ(load("slow.example"), 0);
    press(RestrictedAreaBootstrap::channelRequest());
    ASSERT_TRUE(passUntil([&] { return vpn().isOnServiceChannel() && status() == VPNStatus::connected; }));
    const int asked = service.asked("/vpn/config");
    EXPECT_EQ(load("b.example"), 0);
    EXPECT_EQ(service.asked("/vpn/config"), asked);
}

TEST_F(Arrival, TheNextLaunchFinishesASignOutOrADeletion)
{
    for (const bool accountDeleted : {false, true}) {
        begin();
        const auto device = SharedAuthKeychain::getOrCreateDeviceId();
        application.reset();
        // All that a run leaves which is killed at the very start of its sign-out.
        Defaults::standard().set("tavi.unfinishedSignOut", accountDeleted);
        Files::replace(Files::shared().library()
                           + (accountDeleted ? "/tavi-account-deleted.marker" : "/tavi-signed-out.marker"),
                       {});
        launch();
        pass(5s);
        EXPECT_FALSE(isSignedIn() || lastSignedInUser() || profileHoldsADocument());
        EXPECT_EQ(SharedAuthKeychain::getOrCreateDeviceId() != device, accountDeleted);
        EXPECT_EQ(isSetUp(), !accountDeleted);
        EXPECT_FALSE(Defaults::standard().has("tavi.unfinishedSignOut"));
        outcome(doors::asGuest());
        application.reset();
    }
}

TEST_F(Arrival, AnUnfinishedSignOutIsTriedAgainButNeverAgainstTheNextPerson)
{
    const auto signOutInVain = [this] {
        world.vpn.failingCalls.insert("save", VPNError(VPNError::configurationReadWriteFailed, "The disk is full"));
        signOut();
        pass(6s);
        world.vpn.failingCalls.clear();
        EXPECT_TRUE(profileHoldsADocument());
    };
    const auto relaunch = [this] {
        application.reset();
        launch();
        pass(5s);
    };
    begin();
    signOutInVain();
    relaunch();
    EXPECT_FALSE(profileHoldsADocument());

    outcome(doors::asGuest());
    ASSERT_TRUE(connect());
    signOutInVain();
    outcome(doors::asGuest());
    relaunch();
    EXPECT_TRUE(isSignedIn());
}

TEST_F(Arrival, ASignOutOnAFullDiskLeavesNoTunnelToRaise)
{
    begin();
    {
        const FullDisk full;
        signOut();
        pass(6s);
        starts.clear();
        switchInWidget(true);
        pass(5s);
        EXPECT_TRUE(starts.isEmpty());
        EXPECT_TRUE(Defaults::standard().has("tavi.unfinishedSignOut"));
    }
    pass(ProfileStore::retryPeriod, 10s);
    EXPECT_FALSE(ProfileStore().all().first().settings.configuration.contains("config"));
}

TEST_F(Arrival, AGuestWhoSignedOutComesBackOnlyByTheGuestDoor)
{
    begin();
    const auto guest = userId();
    Presence::open();
    at(Main);
    signOut();
    pass(30s, 1s);
    EXPECT_FALSE(isSignedIn());
    at(Auth).click(localized("auth_guest_title"));
    ASSERT_TRUE(passUntil(isSignedIn));
    EXPECT_EQ(userId(), guest);
}
