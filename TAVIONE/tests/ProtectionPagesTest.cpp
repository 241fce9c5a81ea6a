/*
 * Tests the protection pages, partly through a real window with simulated clicks and keys, partly
 * through the page models alone. Both read the shared protection model, which in turn draws on the
 * service, the stored days and the events of the tunnel's filter. Window tests begin with openTab,
 * which shows the tab and returns the hands that work it. Model tests load the state, build a page
 * model and read its phase or its rows. Texts are compared as the person sees them, so a change in
 * wording or number format shows up here too.
 */
#include "Platform/testing/TestBrowser.h"
#include "Platform/texts/Texts.h"
#include "Platform/texts/Wording.h"
#include "TAVICore/account/OfflineAccountCache.h"
#include "TAVICore/protection/DNSFilterEventSink.h"
#include "TAVICore/protection/DNSProtectionDayStore.h"
#include "TAVIONE/protection/DNSProtectionUploader.h"
#include "TAVIONE/protection/ProtectionContentModel.h"
#include "TAVIONE/protection/ProtectionCountriesModel.h"
#include "TAVIONE/protection/ProtectionExceptionsModel.h"
#include "TAVIONE/protection/ProtectionSitesModel.h"
#include "TAVIONE/shell/AppMessages.h"
#include "TAVIONE/shell/Interface.h"
#include "TAVIONE/signin/AccountData.h"
#include "TAVIONE/tests/ProtectionTest.h"
#include "TAVIUIKit/testing/Hands.h"

class ProtectionPagesTest : public ProtectionTest {
protected:
    template <class Row> static Row rowOf(RowList *list, int index)
    {
        // An index past the end gives an empty Row, so a missing row shows up as a failed
        // comparison and not as a crash.
        return list->rows().value(index).value.value<Row>();
    }
    // Gives one name per row in list order, so a section with two rows appears twice.
    static QStringList sectionsOf(RowList *list)
    {
        QStringList sections;
        for (const auto &row : list->rows())
            sections << row.section;
        return sections;
    }

    // The returned reference is valid until the test ends or openTab is called again, which
    // replaces both the window and its hands.
    Hands &openTab()
    {
        vpn();
        window_.emplace(&Interface::shared(), nullptr);
        window_->resize(640, 600);
        showPage(*window_, "MacProtectionView", {"feedback"});
        return hands_.emplace(*window_);
    }

private:
    std::optional<QQuickView> window_;
    // Declared after the window, so that the hands are destroyed before the window they refer to.
    std::optional<Hands> hands_;
};

TEST_F(ProtectionPagesTest, ASiteThatTheTunnelBlockedCanBeAllowed)
{
    ASSERT_TRUE(connect());
    DNSFilterEventSink tunnel;
    // The event names category 1 in country 1 and a count of 3, which the page shows as "Ads ·
    // Germany · 3 times".
    tunnel.handle(R"({"type": "blocked_domains", "items": [{"domain": "ads.shop.example", "code": "1.1", "n": 3}]})");
    tunnel.flushNow();

    auto &hands = openTab();
    EXPECT_TRUE(hands.waitFor(localized("protection_on_title")));
    hands.click(localized("protection_settings"));
    hands.click(localized("protection_sites"));
    EXPECT_TRUE(hands.waitFor("Ads · Germany · 3 times"));
    hands.click(localized("protection_allow"));
    EXPECT_TRUE(hands.waitFor(localized("protection_allowed")));
    EXPECT_TRUE(passUntil([&] { return started.last().contains("ads.shop.example"); }));

    hands.click(localized("protection_sites_clear"));
    ASSERT_TRUE(hands.waitFor(localized("protection_sites_clear_q")));
    // The question's button has the same label as the one that raised it, so the first click asks
    // and this one confirms.
    hands.click(localized("protection_sites_clear"));
    EXPECT_TRUE(hands.waitFor(localized("protection_sites_empty")));

    // The sites page belongs to the account's data, so erasing that leads back to the tab.
    forgetAccountData();
    EXPECT_TRUE(hands.waitFor(localized("tab_protection")));
}

TEST_F(ProtectionPagesTest, SitesAreTypedInDeletedAndBroughtBack)
{
    TestBrowser::shared().isInstalled = false;
    auto &hands = openTab();
    hands.click(localized("protection_settings"));
    ASSERT_TRUE(hands.waitFor(localized("protection_how_title")));
    EXPECT_FALSE(hands.sees(localized("protection_sf_row")));
    hands.click("0 sites");
    hands.type("domain", "a.example");
    hands.click(localized("protection_exc_add"));
    EXPECT_TRUE(hands.waitFor("Added " + dateTextFromTemplate(world.clock.now(), "dMMM") + " · computer"));
    settle();
    // No field is named, so this relies on the input keeping the focus after the first site was
    // added.
    hands.type("президент.рф");
    hands.press(Qt::Key_Return);
    EXPECT_TRUE(waitUntil([] { return model().exceptions().size() == 2 && !model().exceptionBusy(); }));
    // The name was typed in Cyrillic but is found in its ASCII form, and the exception for the
    // domain covers its subdomain as well.
    EXPECT_TRUE(model().hasException("ads.xn--d1abbgf6aiiy.xn--p1ai")) << "as the tunnel reports it";

    hands.click(localized("delete"));
    ASSERT_TRUE(hands.waitFor(localized("protection_toast_removed")));
    EXPECT_EQ(model().exceptions().size(), 1);
    hands.click(localized("undo"));
    EXPECT_TRUE(waitUntil([] { return model().exceptions().size() == 2; }));

    hands.click("domain");
    hands.press(Qt::Key_Escape);
    ASSERT_TRUE(hands.waitFor(localized("protection_how_title")));
    // Each Escape goes back one page: first from the sites to the settings, then from there to the
    // tab.
    hands.press(Qt::Key_Escape);
    EXPECT_TRUE(hands.waitFor(localized("protection_settings")));
}

TEST_F(ProtectionPagesTest, TheOpenTabFollowsTheTunnelsFilterAndTheDay)
{
    ASSERT_TRUE(connect());
    auto &hands = openTab();
    EXPECT_TRUE(hands.waitFor(localized("protection_on_title")));
    DNSFilterEventSink().handle(R"({"type": "filter_state", "active": false})");
    pass(5s);
    EXPECT_TRUE(hands.waitFor(localized("protection_fail_title")));
    // The title follows the tunnel's event alone; the service has been asked just once, when the
    // tab opened.
    EXPECT_EQ(service.asked(path), 1);

    // Jumps to the last second of the day, so at 12:00:00 by 43199 s. The 5 s after it cross
    // midnight, and the open tab asks the service for the new day.
    world.clock.jump(QDateTime::fromSecsSinceEpoch(qint64(world.clock.now())).time().secsTo({23, 59, 59}) * 1s);
    pass(5s);
    EXPECT_EQ(service.asked(path), 2);
}

TEST_F(ProtectionPagesTest, TheStatusNeverSaysOffForWhatItDoesNotKnow)
{
    using enum ProtectionContentModel::Phase;
    vpn();
    ProtectionContentModel page;
    EXPECT_EQ(page.phase(), Loading);
    // The three rows stand there even before anything is known, while the phase says Loading.
    EXPECT_EQ(page.categories()->rowCount(), 3);
    service.troubles = {{.path = path, .status = 429}};
    load();
    EXPECT_EQ(page.phase(), Unreadable);
    EXPECT_FALSE(page.showsSwitches());

    service.troubles = {};
    page.retry();
    EXPECT_EQ(page.phase(), Loading);
    ASSERT_TRUE(passUntil([&] { return page.phase() == VpnOff; }));
    page.setKind(int(fraud), false);
    // The condition is expected not to come true, so this watches the full 2 s: a change made
    // without a tunnel leaves the phase alone.
    EXPECT_FALSE(passUntil([&] { return page.phase() != VpnOff; }, 2s));

    ASSERT_TRUE(connect());
    // Fraud was switched off above and is therefore missing from the sentence.
    EXPECT_EQ(page.detail(), "Blocking ads, trackers, malware, and mining");
    for (const auto kind : {ads, trackers, malware, mining})
        page.setKind(int(kind), false);
    // The restart takes the tunnel down for a while. The page must not report that as the VPN
    // being off, and ends at Off because every category is.
    EXPECT_FALSE(passUntil([&] { return page.phase() == VpnOff; }, 20s)) << "not while it reconnects either";
    EXPECT_EQ(page.phase(), Off);
}

TEST_F(ProtectionPagesTest, ProtectionThatIsNotOfferedProtectsNobody)
{
    load();
    auto state = *model().state();
    state.available = false;
    // An altered copy is stored as the offline state, and the service is made to fail. After
    // forget() the load has to fall back on that copy, which says protection isn't available; a
    // connected tunnel doesn't change that.
    OfflineAccountCache::save(state, OfflineAccountCache::dnsProtectionState);
    service.troubles = {{.path = path, .status = 500}};
    model().forget();
    load();
    ASSERT_TRUE(connect());
    EXPECT_EQ(ProtectionContentModel().phase(), ProtectionContentModel::Unavailable);
}

TEST_F(ProtectionPagesTest, CountsAreTheServicesAndWhatThisDeviceHasSeenSince)
{
    load();
    DNSProtectionDayStore::add({{{10, 5}}});
    DNSProtectionDayStore::addCodes({{"1.1", 10}, {"2.2", 5}});
    world.clock.jump(12h);
    DNSProtectionDayStore::add({{{4}}});
    DNSProtectionUploader::shared().start();
    post(AppDidBecomeActive{});
    pass(1s);
    // Recorded after the upload, so these counts are known to this device alone and have to be
    // added to the service's.
    DNSProtectionDayStore::add({{{2}}});
    DNSProtectionDayStore::addCodes({{"2.2", 5}});
    load();

    ProtectionContentModel page;
    // Ads come to 10 and 4 from the service plus 2 seen since, which makes 16.
    EXPECT_EQ(rowOf<ProtectionCategoryRow>(page.categories(), 0).total, "16");
    ProtectionCountriesModel countries;
    // Code 2.2 was counted 5 times before the jump and 5 times after it. The view that opens first
    // shows 5, not 10.
    EXPECT_EQ(rowOf<ProtectionCountryRow>(countries.statistics(), 1).total, "5");
    countries.setWeek(true);
    // The first country has counts under 1.1 alone and the second under 2.2 alone, so one is
    // wholly ads and the other wholly trackers.
    EXPECT_EQ(rowOf<ProtectionCountryRow>(countries.statistics(), 0).adsShare, 1);
    EXPECT_EQ(rowOf<ProtectionCountryRow>(countries.statistics(), 1).trackersShare, 1);
}

TEST_F(ProtectionPagesTest, SitesStandByTimeAndOneRowSaysWhyItStaysBlocked)
{
    const auto blockAt = [&](int day, QTime time, const QString &domain, const QString &code) {
        // The clock moves before the record is made, since the store takes the time of the block
        // from it. The calls therefore run from old to new.
        world.clock.setNow(double(QDateTime({2023, 11, day}, time).toSecsSinceEpoch()));
        DNSBlockedSitesStore::record({{domain, code}});
    };
    blockAt(13, {9, 0}, "old.example", "0.5");
    blockAt(14, {9, 0}, "virus.example", "0.5");
    blockAt(14, {10, 0}, "new.example", "unknown");
    load();
    ProtectionSitesModel page;
    const auto row = [&](int index) { return rowOf<ProtectionSiteRow>(page.sites(), index); };
    // It is 10:00 now, so the block at 9:00 is exactly an hour old and already stands under the
    // earlier ones.
    EXPECT_EQ(sectionsOf(page.sites()), QStringList({"Last hour", "Earlier today"}));
    page.setWeek(true);
    EXPECT_EQ(sectionsOf(page.sites()), QStringList({"Today", "Today", "Monday, Nov 13"}));
    EXPECT_TRUE(!row(0).isLocked && row(1).isLocked);

    // The reason shows on one row at a time: pressing the second lock takes the hint from the
    // first, and the refused allow below takes it from the second.
    page.pressLock(row(1).id);
    page.pressLock(row(2).id);
    EXPECT_TRUE(!row(1).isHinted && row(2).isHinted);
    service.troubles = {{.path = path, .status = 409, .error = "Full"}};
    page.allow(row(0).id, row(0).domain);
    pass(1s);
    EXPECT_EQ(row(0).detail, localized("protection_exc_limit"));
    EXPECT_FALSE(row(2).isHinted);
}

TEST_F(ProtectionPagesTest, OnlyAFailedRequestCanBeSentAgainAsItIs)
{
    load();
    outcome(model().addException("first.example"));
    ProtectionExceptionsModel page;
    page.setInput("a.example");
    // After 429 the same input may be sent again. After 409 the list is full and a repeat would
    // fail alike, so adding stays closed until something changes.
    for (const auto [status, canAdd] : {std::pair{429, true}, {409, false}}) {
        service.troubles = {{.path = path, .status = status, .error = "No"}};
        page.submit();
        EXPECT_FALSE(page.canAdd());
        pass(1s);
        EXPECT_TRUE(page.hasError());
        EXPECT_EQ(page.canAdd(), canAdd);
    }
    service.troubles = {};
    // Removing a site makes room, so the hint goes and the input that is still there can be sent.
    page.remove("first.example");
    pass(1s);
    EXPECT_EQ(page.hint(), QString());
    EXPECT_TRUE(page.canAdd());
}
