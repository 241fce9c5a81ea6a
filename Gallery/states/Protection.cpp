/*
 * Shows the protection pages, from the overview down to countries, sites, exceptions and the
 * content blocker. The fixture signs in, blockMuch() writes a week of blocked requests into the
 * local stores and uploads the statistics, and open() builds the page and clicks its way down to a
 * subpage. Data therefore has to be in place before open() where a test needs it. show() then
 * waits for a text that marks the state and takes the picture.
 */
#include "DevService/DevService.h"
#include "Gallery/Look.h"
#include "Platform/testing/TestBrowser.h"
#include "Platform/texts/Texts.h"
#include "TAVICore/account/SignInAPI.h"
#include "TAVICore/api/APIClient.h"
#include "TAVICore/credentials/SharedAuthKeychain.h"
#include "TAVICore/protection/DNSFilterEventSink.h"
#include "TAVICore/protection/DNSProtectionDayStore.h"
#include "TAVICore/protection/ProtectionAPI.h"
#include "TAVIONE/connection/VPNManager.h"
#include "TAVIONE/protection/DNSProtectionModel.h"

#include <ctime>

namespace {

class Protection : public testing::Test {
protected:
    // Stores the token straight from the device sign-in, without completing an account. The
    // manager is created here and settle() lets the work this starts run out, so the tests begin
    // from rest.
    Protection()
    {
        const auto device = SharedAuthKeychain::getOrCreateDeviceId();
        APIClient::shared().saveAuthToken(await(api::authWithDevice(device, "PC", "macos")).token);
        VPNManager::shared();
        settle();
    }

    /// A week of use.
    void blockMuch(int sites = 9)
    {
        static const QStringList names = {"ads.news", "pixel.metrics", "free-prizes",
                                          "cdn.banners-and-other-long-names"};
        static const QStringList codes = {"1.1", "2.2", "0.4", "2.1"};
        // Goes back seven days and then forward one day for each of the seven counts, so the last
        // count falls on today.
        world.clock.jump(-7 * 24h);
        for (const qint64 count : {120, 310, 90, 0, 1800, 1240, 1530}) {
            world.clock.jump(24h);
            // Whole-number division: a day of 1800 gives 600 and 3, while a day of 120 gives 40
            // and 0. The zero in the list makes one day without anything blocked.
            DNSProtectionDayStore::add({{{count, count / 3, 0, count / 500}}});
            // The first two codes split the day without losing the remainder: 310 becomes 77 and
            // 233. The third comes on top, with 103.
            DNSProtectionDayStore::addCodes({{"1.1", count / 4}, {"2.1", count - count / 4}, {"2.2", count / 3}});
        }
        await(api::postDNSProtectionStats(DNSProtectionDayStore::pendingUpload({{"1", "de"}, {"2", "us"}})));
        // Six hours back and three steps of two hours bring the clock to now again, with batches
        // recorded four hours ago, two hours ago and now.
        world.clock.jump(-6h);
        for (int batch = 0; batch < 3; ++batch) {
            QList<DNSBlockedSitesStore::Hit> hits;
            // Deals the sites out over the batches: with nine sites, the first batch takes 0, 3
            // and 6, the second 1, 4 and 7. The number in the name keeps sites apart although the
            // names repeat after four. The hits run from 1 to 90; site 8 gets 65 and site 10 gets
            // 11.
            for (int site = batch; site < sites; site += 3)
                hits.append(
                    {names[site % 4] + QString::number(site) + ".example", codes[site % 4], site * site % 90 + 1});
            world.clock.jump(2h);
            DNSBlockedSitesStore::record(hits);
        }
    }
    // Clicks the keys in order, each on the page the previous one opened. Only texts without
    // arguments fit in here, so a test clicks the others itself. The page is built before the
    // hands that work on it.
    void open(const QList<const char *> &keys = {})
    {
        page.emplace("MacProtectionView", QVariantMap(), QSize(640, 720));
        hands.emplace(*page);
        for (const auto *key : keys)
            hands->click(localized(key));
    }
    // A missing text fails the test but does not end it, so there is still a picture of what the
    // page showed instead.
    void show(const QString &text, const QString &step = {})
    {
        EXPECT_TRUE(hands->waitFor(text));
        look(*page, step);
    }

    // Members are destroyed in reverse order: hands before the page they refer to, and both before
    // service and world. Page and hands are optional because data has to be written before they
    // are made.
    TestWorld world;
    DevService service;
    std::optional<Page> page;
    std::optional<Hands> hands;
};

} // namespace

TEST_F(Protection, WithoutSettings)
{
    service.troubles = {{.path = "/api/account/protection", .delay = 1, .status = 429}};
    open();
    show(localized("protection_loading"), "loading");
    // The comma moves the clock on by a tenth of a second before each check, so the delayed answer
    // arrives without real waiting.
    waitUntil([&] { return world.advance(0.1s), !DNSProtectionModel::shared().isLoading(); });
    show(localized("protection_unreadable"), "unreadable");
}

TEST_F(Protection, Main)
{
    blockMuch();
    open();
    show(localized("protection_vpn_title"), "vpnOff");
    VPNManager::shared().setStatus(VPNStatus::connected);
    show(localized("protection_on_title"), "on");
    // Hands the filter's report straight to the sink while the VPN counts as connected. The
    // failure title is expected only after the clock has moved on five seconds.
    DNSFilterEventSink().handle(R"({"type": "filter_state", "active": false})");
    world.advance(5s);
    hands->scroll(localized("protection_ads"), 30);
    look(*page, "end");
    hands->scroll(localized("protection_new_domains"), -30);
    show(localized("protection_fail_title"), "failed");
    speak("ar");
    look(*page, "rightToLeft");
}

TEST_F(Protection, AmongTheSettings)
{
    blockMuch();
    auto &window = MacWindowManager::shared().show(MacWindowManager::Settings);
    // The smallest size the window allows, where the tab has the least room.
    window.resize(window.minimumSize());
    Hands person(window);
    person.click(localized("tab_protection"));
    EXPECT_TRUE(person.waitFor(localized("protection_vpn_title")));
    look(window);
}

TEST_F(Protection, Settings)
{
    blockMuch();
    open({"protection_settings"});
    show(localized("protection_how_title"));
}

TEST_F(Protection, Countries)
{
    blockMuch();
    open({"protection_settings", "protection_countries_sum_all"});
    // The text takes the country as an argument, so it cannot be among the keys given to open().
    hands->click(localized("protection_country_trk_switch", "United States"));
    show(localized("protection_country_trk_off"));
    speak("ar");
    look(*page, "rightToLeft");
}

TEST_F(Protection, Sites)
{
    blockMuch();
    open({"protection_settings", "protection_sites", "protection_sites_no_exception"});
    look(*page, "hint");
    hands->click(localized("protection_allow"));
    hands->scroll(localized("protection_allow"), -30);
    show(localized("protection_toast_added"), "allowed");
    // The button and the confirmation in the question share one text. Waiting for the question in
    // between makes the second click confirm instead of asking again.
    hands->click(localized("protection_sites_clear"));
    show(localized("protection_sites_clear_q"), "question");
    hands->click(localized("protection_sites_clear"));
    show(localized("protection_sites_empty"), "empty");
}

/// Besides the picture, this prints what a frame costs the loop, in processor time.
TEST_F(Protection, AsManySitesAsAreKept)
{
    // Fills the store up to its own limit, the longest list the page can be given from it.
    blockMuch(DNSBlockedSitesStore::maxEntries);
    open({"protection_settings"});
    ASSERT_TRUE(hands->waitFor(localized("protection_how_title")));
    // Measures the processor time of this thread, not the time on the clock, so other programs
    // hardly disturb it. grabWindow() forces a frame after each act, and the total is divided by
    // the number of times: 1.25 seconds over 50 acts print as 25.0 ms.
    const auto cost = [&](const char *what, int times, const std::function<void()> &act) {
        timespec before{}, after{};
        clock_gettime(CLOCK_THREAD_CPUTIME_ID, &before);
        for (int time = 0; time < times; ++time) {
            act();
            page->grabWindow();
        }
        clock_gettime(CLOCK_THREAD_CPUTIME_ID, &after);
        std::printf("%s: %.1f ms\n", what,
                    (double(after.tv_sec - before.tv_sec) * 1e3 + double(after.tv_nsec - before.tv_nsec) / 1e6)
                        / times);
    };
    cost("a frame at rest", 10, [] {});
    // Looked up beforehand and clicked by invoking its signal, so neither the search nor a
    // simulated mouse counts towards the cost of opening.
    auto *link = hands->item(localized("protection_sites"));
    cost("opening", 1, [&] { QMetaObject::invokeMethod(link, "clicked"); });
    hands->click(localized("protection_seg_7d"));
    cost("scrolling by a line", 50, [&] { hands->press(Qt::Key_Down); });
    // Announces a change although nothing has changed, which isolates the cost of wording the
    // rows.
    cost("wording all rows anew", 5, [] { Q_EMIT DNSProtectionModel::shared().changed(); });
    hands->press(Qt::Key_End);
    look(*page);
}

TEST_F(Protection, Exceptions)
{
    open({"protection_settings"});
    hands->click(localizedCount("protection_exceptions_sum", 0));
    show(localized("protection_exc_empty_t"), "empty");
    // Each exception is awaited, so the first one is surely on the list when it is typed in again
    // below and gives the duplicate message.
    for (const auto *domain : {"shop.example", "a-very-long-name-that-finds-no-room.in-its-row.of-the-list.example"})
        await(DNSProtectionModel::shared().addException(domain));
    hands->type("domain", "shop.example");
    hands->press(Qt::Key_Return);
    show(localized("protection_exc_dup"));
    speak("ar");
    look(*page, "rightToLeft");
}

TEST_F(Protection, ContentBlocker)
{
    open({"protection_settings", "protection_sf_row"});
    show(localized("protection_sf_off"), "off");
    hands->click(localized("protection_sf_list_ads"));
    hands->click(localized("protection_sf_list_trk"));
    show(localized("protection_sf_site_t"), "on");
    // Set only after both lists were switched on successfully, so the failure belongs to the next
    // click alone.
    TestBrowser::shared().refuses = true;
    hands->click(localized("protection_sf_list_ads"));
    show(localized("protection_sf_err_t"), "failed");
}
