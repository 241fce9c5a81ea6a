/*
 * Checks how cards are fetched, kept and acted upon. In most tests a local server gives whatever
 * reply the test has put in answer, and CardsManager turns it into stored content that a newly
 * made manager can read back. CardActions then opens a card's address, first asking the service
 * for a signed-in link where the page is the brand's own. The event queue shows how a fetch ended,
 * and the desktop of the test world shows which pages were opened. The last test works the
 * carousel on a real page.
 */
#include "Platform/process/Program.h"
#include "Platform/texts/Texts.h"
#include "TAVICore/account/AccountEpoch.h"
#include "TAVICore/language/LocalizationManager.h"
#include "TAVIONE/cards/CardActions.h"
#include "TAVIONE/cards/CardsManager.h"
#include "TAVIONE/tests/PageFixture.h"
#include "TAVIUIKit/messages/MacFeedbackCenter.h"

namespace {

/// The service says just what a test wants.
class CardsTest : public testing::Test {
protected:
    CardsTest()
    {
        auto &settings = Program::shared().settings;
        settings["APIBaseURL"] = server.url("/api/mobile");
        settings["APIFallbackHosts"] = "";
        settings["WebsiteURL"] = "https://www.own.example";
        settings["CabinetURL"] = "https://my.own.example";
        // Reads answer when a request comes in, so a test can change the reply between two
        // requests. Just the requests for cards and links are recorded, which keeps other traffic
        // out of the counts.
        server.answer = [this](const Request &request) {
            if (request.url.contains("/cards") || request.url.contains("/link/"))
                requests << request;
            return answer;
        };
    }

    static TestAnswer cards(const QString &title, const QString &more = {})
    {
        // Two cards share order 1, so sorting has to give b, c and then the titled card, with b
        // and c as they were sent. The text in more follows a closed object and must begin with a
        // comma.
        const QString reply = R"({"carousels":{"above_map":[],"under_button":[{"id":1,"order":2,"title":"%1","body":""},
            {"id":2,"order":1,"title":"b","body":""},{"id":3,"order":1,"title":"c","body":""}]}%2})";
        return {.body = reply.arg(title, more).toUtf8()};
    }
    static QString titles(const CardsManager &manager)
    {
        QString all;
        for (const auto &card : manager.underButton.get())
            all += card.title;
        return all;
    }
    static ClientEventQueue::Event lastEvent() { return ClientEventQueue::shared().waiting().last(); }

    TestWorld world;
    DevService service;
    // Its certificate comes from the service's authority, so service has to be declared above it.
    TestServer server{service.authority.issue({"localhost"})};
    TestAnswer answer;
    QList<Request> requests;
};

using CarouselTest = PageFixture;

} // namespace

TEST_F(CardsTest, TheLastGoodContentIsKeptAndRailsOutliveAReplyWithout)
{
    CardsManager manager;
    answer = cards("a", R"(,"tiles":{"builtin":{}},"rails":{"configs_1":[],"configs_2":[],"speed":[]})");
    await(manager.fetch(false));
    EXPECT_EQ(titles(manager), "bca");
    EXPECT_EQ(lastEvent().reason, "first_rails");
    // A second manager has fetched nothing, so what it shows was read from storage.
    EXPECT_TRUE(CardsManager().tiles.get());

    answer = cards("z");
    world.advance(59s);
    await(manager.fetch(false));
    EXPECT_EQ(requests.size(), 1);
    // Setting the clock back a day must not hold up the next fetch. By elapsed time 61 seconds
    // have passed since the first, while at 59 nothing was asked.
    world.clock.jump(-24h);
    world.advance(2s);
    await(manager.fetch(false));

    answer = {.status = 503};
    await(manager.fetch(true));
    EXPECT_EQ(lastEvent().result, "http_503");
    EXPECT_EQ(lastEvent().context["rails"], "cached");
    const CardsManager next;
    // The failed fetch leaves the last good reply in place. That reply had neither tiles nor
    // rails: the tiles are gone with it, but the rails of the first one remain.
    EXPECT_EQ(titles(next), "bcz");
    EXPECT_FALSE(next.tiles.get());
    EXPECT_TRUE(next.rails.get());
}

TEST_F(CardsTest, WithNothingToShowItTriesThreeTimesMore)
{
    CardsManager manager;
    answer = {.body = "<html>"};
    await(manager.fetch(false));
    EXPECT_EQ(lastEvent().result, "decode");
    await(manager.fetch(false));
    EXPECT_EQ(requests.size(), 1);
    for (int retry = 1; retry <= 3; ++retry) {
        // The waits double: 5, 10 and 20 seconds.
        world.advance(2.5s * (1 << retry));
        ASSERT_TRUE(waitUntil([&] { return lastEvent().context["retry"] == retry; }));
    }
    // An hour brings no fourth retry. One first fetch, three retries and the forced one make five
    // requests.
    world.advance(1h);
    await(manager.fetch(true));
    EXPECT_EQ(requests.size(), 5);
}

TEST_F(CardsTest, AReplyInTheFormerLanguageIsDropped)
{
    CardsManager manager;
    answer = cards("english");
    answer.delay = 1s;
    // This request takes the slow English reply with it; the change of answer below affects the
    // next one, which the change of language sets off by itself.
    const auto first = manager.fetch(false);
    ASSERT_TRUE(waitUntil([&] { return requests.size() == 1; }));
    answer = cards("german");
    LocalizationManager::shared().setLanguage("de");
    ASSERT_TRUE(waitUntil([&] { return titles(manager) == "bcgerman"; }));
    world.advance(1s);
    await(first);
    EXPECT_EQ(titles(manager), "bcgerman");
}

TEST_F(CardsTest, OwnPagesOpenSignedIn)
{
    const QByteArray minted = R"({"success":true,"url":"https://my.own.example/in?lang=de&t=a%2Bb&from=ios"})";
    const QString signedIn = "https://my.own.example/in?t=a%2Bb&from=macos&lang=en";
    // A signed-in link gets this platform and the current language in place of those the service
    // wrote, and its encoded t stays as it is. The website is recognised without www and in
    // capitals, and its path and query are passed on without the fragment. A link that is not
    // https, or a reply that cannot be read, opens the plain page instead.
    const std::tuple<MobileCardCTA, QByteArray, const char *, QString> cases[] = {
        {{.action = "cabinet_web"}, minted, R"({"source":"card"})", signedIn},
        {{.value = "http://MY.own.example/pay"}, minted, R"({"source":"card"})", signedIn},
        {{.value = "HTTPS://OWN.example/a%20b?tab=2#top"},
         minted,
         R"({"source":"site_card","to":"/a%20b?tab=2"})",
         signedIn},
        {{.value = "https://www.own.example"},
         R"({"success":true,"url":"http://my.own.example/in"})",
         R"({"source":"site_card","to":"/"})",
         "https://www.own.example"},
        {{.value = "https://own.example/"}, "<html>", R"({"source":"site_card","to":"/"})", "https://own.example/"}};
    for (const auto &[cta, reply, asked, opened] : cases) {
        answer = {.body = reply};
        CardActions::shared().handleCardCTA(cta);
        ASSERT_TRUE(waitUntil([&] { return !world.desktop.opened.isEmpty(); }));
        EXPECT_FALSE(world.desktop.opened.first().contains("t=")) << "every user of the computer can read it";
        // Where the browser ends up, as opposed to the address handed to the desktop, which must
        // not hold the t parameter.
        EXPECT_EQ(world.desktop.takeVisited(), QStringList{opened});
        EXPECT_EQ(requests.last().body, asked);
    }
}

TEST_F(CardsTest, OtherPagesOpenAsTheyAreAndNoStaleSignInOpens)
{
    // Just the two web addresses open, without a sign-in; own.example.evil.com merely begins like
    // the brand's host.
    for (const auto *value : {"", "words", "HTTP://own.example/", "https://own.example.evil.com/", "file:///bin/sh"})
        CardActions::shared().handleCardCTA({.action = "deeplink", .value = value});
    EXPECT_EQ(world.desktop.takeVisited(), (QStringList{"http://own.example/", "https://own.example.evil.com/"}));

    answer = {.body = R"({"success":true,"url":"https://my.own.example/in"})", .delay = 1s};
    const auto opening = CardActions::shared().openCabinetViaOneTimeLink("tile");
    ASSERT_TRUE(waitUntil([&] { return requests.size() == 1; }));
    // The account changes while the link is on its way. The answer then opens nothing and raises
    // no message either.
    AccountEpoch::advance();
    world.advance(1s);
    await(opening);
    EXPECT_TRUE(world.desktop.opened.isEmpty());
    EXPECT_FALSE(MacFeedbackCenter::shared().current());
}

TEST_F(CardsTest, WhoCannotReachTheirAccountOnTheWebIsToldWhy)
{
    world.desktop.hasBrowser = false;
    const auto open = [] {
        await(CardActions::shared().openCabinetViaOneTimeLink("plate"));
        const auto *told = MacFeedbackCenter::shared().current();
        // The text is copied before the message is dismissed. With nothing told the result is
        // empty, as the last case expects.
        const auto message = told ? told->message : QString();
        MacFeedbackCenter::shared().dismissCurrent();
        return message;
    };
    answer = {.status = 503};
    EXPECT_EQ(open(), localized("auth_error_service_unreachable"));
    answer = {.body = R"({"success":true,"url":"https://my.own.example/in?t=secret"})"};
    // The address to be typed by hand is named without its path and t.
    EXPECT_EQ(open(), localized("cabinet_no_browser", "https://my.own.example"));
    world.desktop.hasBrowser = true;
    EXPECT_EQ(open(), "");
}

TEST_F(CarouselTest, ACardOpensItsSheetOrActsAtOnce)
{
    world.desktop.reducesMotion = true;
    auto hands = open("VPNUpsellCarousel");
    ASSERT_TRUE(hands.waitFor("A card of the stand-in"));
    hands.tabTo("cards");
    hands.press(Qt::Key_Right);
    hands.press(Qt::Key_Return);
    ASSERT_TRUE(hands.waitFor("Open my account"));

    // The service has repeated an id.
    const MobileCard brief{.title = "Brief", .body = " \n", .cta = MobileCardCTA{.action = "cabinet_web"}};
    CardsManager::shared().underButton = {brief, brief};
    // The sheet is still that of the earlier card, and its button has to work although the cards
    // beneath it were replaced.
    hands.click("Open my account");
    EXPECT_TRUE(waitUntil([&] { return world.desktop.opened.size() == 1; }));
    hands.click(localized("close"));
    ASSERT_TRUE(waitUntil([&] { return !hands.sees("Open my account"); }));

    // Its body is nothing but white space, so there is no sheet to show and the page opens at
    // once.
    hands.click("Brief");
    EXPECT_TRUE(waitUntil([&] { return world.desktop.opened.size() == 2; }));
    EXPECT_FALSE(hands.sees(localized("close")));
}
