/*
 * Checks how a person's choice of zones, sites and own domains becomes the list of names that go
 * round the tunnel, and how that choice is kept in step with the service. Changes go through one
 * shared settings manager, and the tests read the outcome back through RoutingLists, from the
 * service and from the page. The fixture's service can be told to delay or fail requests, and the
 * test clock then decides when a held answer arrives. The later tests work the page itself and
 * look at where its rows and notices stand and how long they last.
 */
#include "Platform/defaults/Defaults.h"
#include "Platform/testing/TestVPN.h"
#include "TAVICore/account/CurrentAccount.h"
#include "TAVICore/brand/AppGroup.h"
#include "TAVICore/connection/BypassAPI.h"
#include "TAVICore/tunnel/RoutingLists.h"
#include "TAVIONE/bypass/BypassSettingsManager.h"
#include "TAVIONE/bypass/DirectAccess.h"
#include "TAVIONE/tests/PageFixture.h"

#include <iostream>

namespace {

constexpr auto settingsPath = "/vpn/bypass-settings";

class BypassTest : public PageFixture {
protected:
    // The manager is shared by the whole process, so it is put back to a new account's state
    // before the test body runs. In that state the zones ru and рф are both on.
    BypassTest() { bypass().startNewAccount(); }

    static BypassSettingsManager &bypass() { return BypassSettingsManager::shared(); }
    // Asks the service directly, not the manager, so a test can tell what was really pushed. It is
    // a request to settingsPath itself and adds to the count that asked() gives.
    static QStringList atTheService() { return await(api::getBypassSettings()).domains; }

    /// Ends when the service has answered.
    static void addRefused()
    {
        // The space gets past the manager's own check, so the name is pushed and the refusal comes
        // from the service.
        bypass().addDomain("not a.domain");
        waitUntil([] { return !bypass().rejectedDomains().isEmpty(); });
    }

    static void addDomains(int count)
    {
        // Works on a copy and hands it over in one update, which makes a single change however
        // many domains there are. Even numbers are switched on and odd ones off: a count of 4 puts
        // site0 and site2 in domains, site1 and site3 in domainsOff.
        auto settings = bypass().settings();
        for (int i = 0; i < count; ++i)
            (i % 2 ? settings.domainsOff : settings.domains) << QString("site%1.example").arg(i);
        bypass().update(settings);
    }
};

} // namespace

TEST_F(BypassTest, WhatIsTypedBecomesItsHost)
{
    // The order of cutting matters. The first password holds an @, so the user part ends at the
    // last @ before the path; in the next two a scheme or an @ inside the query must not be taken
    // for the start of the host. Case, port and trailing dots go, www stays, and input without a
    // host gives an empty name.
    const std::pair<const char *, const char *> cases[] = {
        {"  HTTPS://me:p@ss@Shop.Example.COM:8443/cart?id=1#top \n", "shop.example.com"},
        {"a.com/?u=https://evil.com", "a.com"},
        {"a.com?mail=me@evil.com", "a.com"},
        {"www.example.com...", "www.example.com"},
        {"Пример.РФ/", "пример.рф"},
        {"://", ""},
        {"/path", ""}};
    for (const auto &[typed, host] : cases)
        EXPECT_EQ(BypassSettingsManager::normalizeDomain(typed), host) << typed;
}

TEST_F(BypassTest, SettingsBecomeNamesAndWildcards)
{
    const BypassCatalog catalogue{
        {{.id = "ru", .tlds = {".ru", "ru", "SU"}}, {.id = "рф", .tlds = {"рф"}}},
        {{.id = "bank", .domains = {" Bank.example ", ""}}, {.id = "shop", .domains = {"shop.example"}}}};
    // Without a catalogue a zone's id serves as its ending, x-1 is dropped, and рф is listed in
    // its encoded form too. With one, the catalogue's order wins, kz is left out as unknown, and
    // .ru and ru give one entry. A site brings its name and a wildcard, an own domain just its
    // name, stripped of spaces and invisible direction marks; bank.example, chosen both ways,
    // appears once. Switched off, the list is empty.
    const std::tuple<BypassSettings, BypassCatalog, QStringList> cases[] = {
        {{.zones = {"ru", "rf"}}, {}, {"*.ru", "*.рф", "*.xn--p1ai"}},
        {{.zones = {"рф", ".KZ", "x-1"}}, {}, {"*.рф", "*.xn--p1ai", "*.kz"}},
        {{.zones = {"rf", "kz", "ru"}}, catalogue, {"*.ru", "*.SU", "*.рф", "*.xn--p1ai"}},
        {{.sites = {"bank"}, .domains = {"bank.example", " Own.\u200e\u061cexample"}, .domainsOff = {"off.example"}},
         catalogue,
         {"bank.example", "*.bank.example", "Own.example"}},
        {{.enabled = false, .zones = {"ru"}, .domains = {"own.example"}}, catalogue, {}}};
    for (const auto &[settings, known, list] : cases)
        EXPECT_EQ(directAccessDomains(settings, known), list);
}

TEST_F(BypassTest, TheTunnelGetsTheListAndSaysThatItApplies)
{
    bypass().addDomain("Пример.com");
    // The zone was on, so this switches it off and leaves *.ru. The one Cyrillic domain takes two
    // places in the list, as typed and encoded, which makes the three exclusions logged below.
    bypass().toggleZone("рф");
    EXPECT_EQ(RoutingLists::directAccessDomains(), (QStringList{"*.ru", "пример.com", "xn--e1afmkfd.com"}));
    EXPECT_EQ(bypass().orderedDomains(), QStringList{"пример.com"});

    // Has to be in place before connecting, as the tunnel's answer is what lets the manager say
    // that the list applies.
    world.vpn.onMessage = [](QByteArray) -> Task<std::optional<QByteArray>> { co_return R"({"applied":true})"; };
    ASSERT_TRUE(connect());
    EXPECT_TRUE(logged("injecting 3 bypass exclusion(s): *.ru, пример.com, xn--e1afmkfd.com"));
    EXPECT_TRUE(bypass().isAppliedInCurrentSession);

    // A change under a running session means the tunnel no longer has the current list. Switching
    // off also removes the file instead of leaving an old list in it.
    bypass().update({.enabled = false});
    EXPECT_FALSE(bypass().isAppliedInCurrentSession);
    EXPECT_FALSE(QFile::exists(*AppGroup::file("direct_access_domains.json")));
}

TEST_F(BypassTest, OwnDomainsKeepTheirPlacesUpToTheLimit)
{
    // New domains go to the front, giving a, b, c. Switching a off moves it behind the others, and
    // z later takes over the place of b.
    for (const auto *domain : {"c.example", "b.example", "a.example"})
        EXPECT_TRUE(bypass().addDomain(domain));
    bypass().toggleDomain("a.example");
    EXPECT_EQ(bypass().orderedDomains(), (QStringList{"b.example", "c.example", "a.example"}));
    // Compared after normalizing, and against switched-off domains too, so this is a duplicate of
    // a.example.
    EXPECT_FALSE(bypass().addDomain("A.example/"));
    EXPECT_FALSE(bypass().replaceDomain("b.example", "a.example"));
    EXPECT_TRUE(bypass().replaceDomain("b.example", " Z.example "));
    bypass().toggleDomain("a.example");
    EXPECT_EQ(bypass().orderedDomains(), (QStringList{"a.example", "z.example", "c.example"}));

    // Three domains are there already, so 96 more make 99, last.example is the hundredth and the
    // next is refused. The 48 added as switched off count towards the limit.
    addDomains(96);
    EXPECT_TRUE(bypass().addDomain("last.example"));
    EXPECT_FALSE(bypass().addDomain("beyond.example"));
    EXPECT_EQ(bypass().orderedDomains().first(), "last.example");
}

TEST_F(BypassTest, TheServicesSettingsCountUntilThePersonChangesSomething)
{
    // These settings name no zone, site or domain, and so do not replace what is here. The next
    // ones name a site and replace everything, the zones included.
    await(api::saveBypassSettings({.enabled = false}));
    await(bypass().sync());
    EXPECT_TRUE(bypass().settings().enabled);

    await(api::saveBypassSettings({.sites = {"shop"}}));
    await(bypass().sync());
    EXPECT_EQ(RoutingLists::directAccessDomains(), (QStringList{"shop.example", "*.shop.example"}));
    EXPECT_EQ(bypass().orderedSites().first().id, "shop");

    // The change comes while the service's answer is on its way.
    service.troubles = {{.path = settingsPath, .delay = 1}};
    const int before = service.asked(settingsPath);
    bypass().refresh();
    // The request must have left before the troubles are cleared, or its answer would not be late
    // and the edit would not overtake it.
    waitUntilAsked(settingsPath, before + 1);
    service.troubles.clear();
    bypass().addDomain("own.example");
    addRefused();
    world.advance(1s);
    ASSERT_TRUE(waitUntil([] { return !bypass().isSyncing(); }));
    EXPECT_EQ(bypass().settings().domains, QStringList{"own.example"});

    const int asked = service.asked(settingsPath);
    await(bypass().sync());
    EXPECT_EQ(service.asked(settingsPath), asked);

    // With no path given the failure is not tied to the settings request. The sites already
    // fetched must outlast it.
    service.troubles = {{.status = 500}};
    await(bypass().sync());
    EXPECT_TRUE(bypass().syncError());
    EXPECT_FALSE(bypass().isSyncing());
    EXPECT_EQ(bypass().availableSites().size(), 2);
}

TEST_F(BypassTest, QuickChangesReachTheServiceInTurnAndWhatItRefusesLeaves)
{
    service.troubles = {{.path = settingsPath, .delay = 1}};
    bypass().addDomain("a.example");
    waitUntilAsked(settingsPath);
    // Both changes fall while the first push is held. They wait for its answer and then go out
    // together, which makes two requests and not three.
    bypass().addDomain("b.example");
    bypass().addDomain("not a.domain");
    drain();
    EXPECT_EQ(service.asked(settingsPath), 1);
    service.troubles.clear();
    world.advance(1s);
    ASSERT_TRUE(waitUntil([] { return !bypass().rejectedDomains().isEmpty(); }));
    // Counted before atTheService(), which would add a request of its own.
    EXPECT_EQ(service.asked(settingsPath), 2);
    EXPECT_EQ(atTheService(), (QStringList{"a.example", "b.example"}));
    EXPECT_EQ(bypass().settings().domains, atTheService());
    EXPECT_EQ(bypass().rejectedDomains(), QStringList{"not a.domain"});
    EXPECT_FALSE(RoutingLists::directAccessDomains().contains("not a.domain"));
}

TEST_F(BypassTest, NothingOfTheFormerAccountIsLeftOrSentToTheNext)
{
    service.troubles = {{.path = settingsPath, .delay = 1}};
    // Its refusal is still on the way when the account changes, and must not turn up among the
    // next account's rejected domains.
    bypass().addDomain("not a.domain");
    waitUntilAsked(settingsPath);
    bypass().addDomain("secret.example");
    switchAccount();
    service.troubles.clear();
    // Longer than the one-second delay, so the former account's answer has had time to arrive.
    pass(2s);
    EXPECT_TRUE(bypass().orderedDomains().isEmpty());
    EXPECT_TRUE(bypass().rejectedDomains().isEmpty());
    EXPECT_TRUE(atTheService().isEmpty());
    EXPECT_FALSE(RoutingLists::directAccessDomains().contains("secret.example"));
    EXPECT_FALSE(Defaults::standard().has("vpnBypassDomainOrder"));

    await(api::saveBypassSettings({.domains = {"theirs.example"}}));
    await(bypass().sync());
    EXPECT_EQ(bypass().orderedDomains(), QStringList{"theirs.example"});
}

TEST_F(BypassTest, NothingIsEditedOrPushedOverSettingsThatAreNotKnown)
{
    bypass().addDomain("own.example");
    addRefused();
    Defaults::standard().set("vpnBypassSettings", QByteArray("{damaged"));
    // The service must fail as well, or the page could recover the damaged settings from there.
    service.troubles = {{.path = settingsPath, .status = 500}};
    auto hands = open("BypassSettingsView");
    ASSERT_TRUE(hands.waitFor(localized("bypass_unreadable")));
    EXPECT_FALSE(hands.sees(localized("bypass_enable")));
    // With the service working again, a push made by the edits below would get through and show in
    // what it holds. Editing resumes after a retry has read the settings.
    service.troubles.clear();
    EXPECT_FALSE(bypass().addDomain("other.example"));
    bypass().toggleZone("ru");
    drain();
    EXPECT_EQ(atTheService(), QStringList{"own.example"});

    hands.click(localized("retry"));
    EXPECT_TRUE(hands.waitFor("own.example"));
    // Settings that are known can be edited while the service fails; a session that has expired
    // ends that.
    service.troubles = {{.status = 500}};
    EXPECT_TRUE(bypass().addDomain("offline.example"));

    CurrentAccount::shared().expire();
    EXPECT_TRUE(hands.waitFor(localized("bypass_signed_out")));
    EXPECT_FALSE(bypass().addDomain("other.example"));
}

TEST_F(BypassTest, TheFieldAndItsErrorStayInViewAndMovedRowsCloseUp)
{
    ASSERT_TRUE(connect());
    auto hands = open("BypassSettingsView");
    window->resize(640, 480);
    ASSERT_TRUE(hands.waitFor("Russia"));
    const auto placeOf = [&](const QString &name) {
        const auto *item = hands.item(name);
        return item->mapRectToScene(item->boundingRect());
    };
    hands.tabTo("newDomain");
    // The second h is the duplicate that brings up the error, by which time the list is too long
    // for the small window.
    for (const QString name : {"a", "b", "c", "d", "e", "f", "g", "h", "h"}) {
        hands.type(name + ".example");
        hands.press(Qt::Key_Return);
        hands.press(Qt::Key_Return);
        window->grabWindow();
    }
    // Scene coordinates grow downwards, so the error has to end above the place where the notice
    // begins.
    EXPECT_TRUE(waitUntil([&] {
        return placeOf(localized("bypass_domain_duplicate")).bottom()
            < placeOf(localized("bypass_vpn_active_notice")).top();
    }));

    // The first row of a section bears its heading, and hands it on as it moves.
    window->resize(640, 1200);
    ASSERT_TRUE(hands.waitFor("A shop"));
    // Both names are taken before the toggle, because choosing the last site makes it the first.
    const auto first = bypass().orderedSites().first().localizedName("en");
    const auto second = bypass().orderedSites().last().localizedName("en");
    bypass().toggleSite(bypass().orderedSites().last().id);
    // One row is 48 high, so the former first row must come to rest directly below the one that
    // moved up. Waiting allows the movement to finish.
    EXPECT_TRUE(waitUntil([&] { return qAbs(placeOf(first).top() - placeOf(second).top() - 48) < 0.1; }));
}

TEST_F(BypassTest, ThePageIsOperatedByKeyboard)
{
    auto hands = open("BypassSettingsView");
    ASSERT_TRUE(hands.waitFor("A shop"));
    const auto pressOn = [&](const QString &name) {
        hands.tabTo(name);
        hands.press(Qt::Key_Return);
    };
    const auto add = [&](const QString &text) {
        // Refused text stays in the field, so it is selected for the new text to replace it.
        hands.press(Qt::Key_A, Qt::ControlModifier);
        hands.type(text);
        hands.press(Qt::Key_Return);
        // A second Return reaches the field after a domain was accepted, and must not bring up the
        // error for an invalid one.
        hands.press(Qt::Key_Return);
    };
    pressOn("Russia, in Cyrillic");
    pressOn("A shop");
    hands.tabTo("newDomain");
    add("nodot");
    EXPECT_TRUE(hands.waitFor(localized("bypass_domain_invalid")));
    add("https://Own.example/");
    EXPECT_FALSE(hands.sees(localized("bypass_domain_invalid")));
    add("own.example");
    EXPECT_TRUE(hands.waitFor(localized("bypass_domain_duplicate")));
    EXPECT_EQ(RoutingLists::directAccessDomains(),
              (QStringList{"*.ru", "*.su", "shop.example", "*.shop.example", "own.example"}));

    pressOn(localized("delete") + " own.example");
    EXPECT_TRUE(bypass().orderedDomains().isEmpty());
    pressOn(localized("bypass_enable"));
    EXPECT_TRUE(waitUntil([&] { return !hands.sees("A shop"); }));
    // No tunnel was connected in this test, so none of the changes calls for the notice.
    EXPECT_FALSE(hands.sees(localized("bypass_vpn_active_notice")));
}

TEST_F(BypassTest, EachNoticeOfAChangeUnderARunningTunnelLastsItsOwnTime)
{
    ASSERT_TRUE(connect());
    auto hands = open("BypassSettingsView");
    const auto notice = localized("bypass_vpn_active_notice");
    const auto change = [&] {
        hands.tabTo("Russia");
        hands.press(Qt::Key_Return);
        EXPECT_TRUE(hands.waitFor(notice));
    };
    ASSERT_TRUE(hands.waitFor("Russia"));
    change();
    pass(3s);
    hands.click(localized("close"));
    change();
    // Six seconds after the first change but three after the second: a timer left over from the
    // closed notice would have ended this one early. At 4.5 seconds of its own it must be gone.
    pass(3s);
    EXPECT_TRUE(waitUntil([&] { return hands.item(notice)->opacity() == 1; }));
    pass(1.5s);
    EXPECT_TRUE(waitUntil([&] { return !hands.sees(notice); }));
}

TEST_F(BypassTest, AFullListBuildsOnlyWhatIsInSight)
{
    const auto millisecondsToDraw = [&] {
        const auto began = std::clock();
        open("BypassSettingsView");
        window->grabWindow();
        return (std::clock() - began) * 1000 / CLOCKS_PER_SEC;
    };
    await(bypass().sync());
    // The first drawing is thrown away, since it also pays for what is loaded once. The times are
    // processor time and are printed, not tested; the test rests on how many rows were built.
    millisecondsToDraw();
    const auto without = millisecondsToDraw();
    addDomains(100);
    drain();
    const auto with = millisecondsToDraw();
    std::cout << "Drawn in " << without << " ms without own domains, in " << with << " ms with 100\n";
    EXPECT_LT(Hands(*window).texts().filter(".example").size(), 40);
}
