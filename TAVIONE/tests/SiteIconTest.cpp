/*
 * Checks how the icon of a site is found, made harmless in size and form, cached and drawn. A
 * local TLS server plays the site, and the world's name table leads public-looking addresses to
 * it. Tests of the fetcher use fetch() and compare the requested paths; tests of the store use
 * load() and look at the state and the cache files. Pages that are not in the table answer 404, so
 * a test lists just what exists.
 */
#include "TAVIONE/bypass/SiteIcon.h"
#include "Platform/files/Files.h"
#include "Platform/http/PublicWeb.h"
#include "TAVICore/connection/BypassAPI.h"
#include "TAVIONE/bypass/OwnSiteIconFetcher.h"
#include "TAVIONE/tests/ConnectionTest.h"

namespace {

QByteArray picture(QSize size = {16, 16}, Qt::GlobalColor color = Qt::red, const char *format = "PNG")
{
    QImage image(size, QImage::Format_RGB32);
    image.fill(color);
    QBuffer buffer;
    image.save(&buffer, format);
    return buffer.data();
}

// The location is passed on as given, so relative targets such as "1" can be tested as well.
TestAnswer redirectTo(const QString &location)
{
    TestAnswer answer{.status = 302};
    answer.headers.set("Location", location);
    return answer;
}

/// With a site, "own.example", whose public address leads to a server of the test.
class SiteIconTest : public ConnectionTest {
protected:
    SiteIconTest()
    {
        PublicWeb::port = site.port();
        world.network.names["own.example"] = world.network.names["xn--e1afmkfd.xn--p1ai"] = {QHostAddress("11.0.0.1")};
        world.network.names["11.0.0.1"] = world.network.names["10.1.2.3"] = {QHostAddress::LocalHost};
        site.answer = [this](const Request &request) { return pages.value(request.url, {.status = 404}); };
    }

    /// The paths that a fetch asks for.
    QStringList fetch(const QString &host = "own.example")
    {
        // Earlier requests are cleared so that the result holds this fetch alone. The picture is
        // left in icon, which is null when nothing usable came.
        site.requests.clear();
        icon = QImage::fromData(await(OwnSiteIconFetcher::fetchIcon(host)));
        QStringList paths;
        for (const auto &request : site.requests)
            paths << request.url;
        return paths;
    }

    static SiteIconStore::State load(SiteIconStore &store, const SiteIconSource &source)
    {
        // Returns once loading has ended, with or without a picture. A source that is not due for
        // loading gives its present state at once.
        store.request(source);
        waitUntil([&] { return !store.state(source).isLoading; });
        return store.state(source);
    }
    static QStringList files() { return Files::list(Files::shared().cache() + "/site-icons"); }

    TestServer site{service.authority.issue({"own.example", "inner.example", "xn--e1afmkfd.xn--p1ai"})};
    QHash<QString, TestAnswer> pages;
    QImage icon;
    // The capital letter is deliberate: the cache file is expected under the lower-case name.
    const SiteIconSource own{"Own.example"};
};

} // namespace

TEST_F(SiteIconTest, APageNamesItsIcons)
{
    // Two links survive, and the touch icon comes first although it stands last. The other is
    // trimmed, has its &amp; decoded and is resolved against /en/. Mask icons, SVG by ending or by
    // type, plain http, another port, file addresses and empty links are dropped.
    const auto links = OwnSiteIconFetcher::iconLinks(
        R"(<link rel=stylesheet href=a.css><LINK data-href="no.png" REL='shortcut Icon' href=" i.png?a=1&amp;b=2 ">
           <link rel="mask-icon" href="m.png"><link rel=icon href=/v.SVG><link rel=icon type="image/svg+xml" href=v>
           <link rel=icon href="http://own.example/plain.png"><link rel=icon href="//own.example:8443/port.png">
           <link rel=icon href="file:///etc/passwd"><link rel=icon href=""><link rel=apple-touch-icon href=/big.png>)",
        QUrl("https://own.example/en/"));
    EXPECT_EQ(QUrl::toStringList(links),
              (QStringList{"https://own.example/big.png", "https://own.example/en/i.png?a=1&b=2"}));
}

TEST_F(SiteIconTest, TheFirstUsableOfFourCandidatesIsDrawnAnew)
{
    const auto link = [](const QByteArray &path) { return QByteArray("<link rel=icon href=" + path + '>'); };
    // The WebP picture is refused for its format and the PNG padded to 256 KiB for its length, so
    // the favicon is used. The repeated link is asked for once.
    pages = {{"/", {.body = link("webp") + link("webp") + link("huge")}},
             {"/webp", {.body = picture({16, 16}, Qt::red, "WEBP")}},
             {"/huge", {.body = picture().leftJustified(256 << 10)}},
             {"/favicon.ico", {.body = picture({256, 128})}}};
    EXPECT_EQ(fetch("пример.рф"), (QStringList{"/", "/webp", "/huge", "/favicon.ico"}));
    // A picture of 256 by 128 is scaled to 128 by 64 and centred on a square, filling rows 32 to
    // 95. Row 20 is therefore transparent and row 40 red.
    ASSERT_EQ(icon.size(), QSize(128, 128));
    EXPECT_EQ(icon.pixelColor(64, 20).alpha(), 0);
    EXPECT_EQ(icon.pixelColor(64, 40), Qt::red);

    // One more link uses up the limit before /favicon.ico is reached, so no icon is found.
    pages["/"].body += link("missing");
    EXPECT_EQ(fetch(), (QStringList{"/", "/webp", "/huge", "/missing"}));
    EXPECT_TRUE(icon.isNull());

    // A page of no declared length is cut and read; one that declares too much is not.
    const QByteArray endless = link("favicon.ico?named") + QByteArray(1 << 20, ' ');
    pages["/"] = {.raw = "HTTP/1.1 200 OK\r\n\r\n" + endless};
    // The query tells the link named by the page from the fallback, which has the same path
    // without it.
    EXPECT_EQ(fetch().value(1), "/favicon.ico?named");
    pages["/"] = {.body = endless};
    EXPECT_EQ(fetch().value(1), "/favicon.ico");
}

TEST_F(SiteIconTest, APictureThatClaimsToBeHugeIsNotRead)
{
    // Only the header is changed below. The marker FF C0 takes two bytes, its length two and the
    // precision one, so height and width start at offset 5, two bytes each; 0x1010 is 4112. The
    // refusal must come from the claimed size, since the data stays small.
    auto jpeg = picture({16, 16}, Qt::red, "JPEG");
    EXPECT_FALSE(OwnSiteIconFetcher::normalizedPNG(jpeg).isEmpty());
    // 4112 by 4112.
    jpeg.replace(jpeg.indexOf("\xff\xc0") + 5, 4, "\x10\x10\x10\x10");
    EXPECT_TRUE(OwnSiteIconFetcher::normalizedPNG(jpeg).isEmpty());
    // A long side of 2000 is still accepted.
    EXPECT_FALSE(OwnSiteIconFetcher::normalizedPNG(picture({2000, 2})).isEmpty());
}

TEST_F(SiteIconTest, OfSeveralSizesTheWidestIsTaken)
{
    // The widest stands in the middle, so taking simply the first or the last would give red.
    const QByteArray images[] = {picture({16, 16}), picture({48, 48}, Qt::blue), picture({32, 32})};
    QByteArray file;
    QDataStream out(&file, QIODevice::WriteOnly);
    out.setByteOrder(QDataStream::LittleEndian);
    // An ICO header of 6 bytes: reserved, type 1 for icons, and the count. Three entries of 16
    // bytes follow, so the first picture starts at 6 + 48 = 54 and each later one after the length
    // of those before it.
    out << quint16(0) << quint16(1) << quint16(3);
    quint32 offset = 6 + 3 * 16;
    for (const auto &image : images) {
        const auto side = quint8(QImage::fromData(image).width());
        out << side << side << quint16(0) << quint16(1) << quint16(32) << quint32(image.size()) << offset;
        offset += image.size();
    }
    const auto png = OwnSiteIconFetcher::normalizedPNG(file + images[0] + images[1] + images[2]);
    EXPECT_EQ(QImage::fromData(png).pixelColor(1, 1), Qt::blue);
}

TEST_F(SiteIconTest, NoWayLeadsIntoThePersonsOwnNetwork)
{
    // One private address among the answers is enough to refuse the name, even before the first
    // page is asked for.
    world.network.names["inner.example"] = {QHostAddress("11.0.0.1"), QHostAddress("10.1.2.3")};
    EXPECT_TRUE(fetch("inner.example").isEmpty());
    pages["/icon"] = {.body = picture()};
    // Redirects to a partly private name, to loopback, to plain http, to another port and to an
    // address with a user name. Each would find a server or a picture if followed, so the count of
    // two arrivals shows that none was tried.
    for (const auto *target : {"https://inner.example/icon", "https://127.0.0.1/icon", "http://own.example/icon",
                               "https://own.example:8443/icon", "https://me@own.example/icon"}) {
        pages["/favicon.ico"] = redirectTo(target);
        const int before = site.arrivals;
        EXPECT_EQ(fetch(), (QStringList{"/", "/favicon.ico"})) << target;
        EXPECT_EQ(site.arrivals - before, 2) << target;
    }

    // Three redirects in a row are followed to the picture. Adding /3 makes four, and the picture
    // is no longer asked for.
    pages.insert({{"/favicon.ico", redirectTo("1")}, {"/1", redirectTo("2")}, {"/2", redirectTo("icon")}});
    fetch();
    EXPECT_FALSE(icon.isNull());
    pages.insert({{"/2", redirectTo("3")}, {"/3", redirectTo("icon")}});
    EXPECT_FALSE(fetch().contains("/icon"));
}

TEST_F(SiteIconTest, AnOwnIconIsKeptForAWeekAndAFailureUntilThePurge)
{
    SiteIconStore store;
    EXPECT_TRUE(load(store, own).image.isNull());
    pages["/favicon.ico"] = {.body = picture()};
    // The picture exists by now, but the remembered failure still holds after an hour. Only the
    // purge makes the store ask again.
    world.advance(1h);
    EXPECT_TRUE(load(store, own).image.isNull());
    store.purgeUserIcons();
    EXPECT_FALSE(load(store, own).image.isNull());
    ASSERT_EQ(files(), QStringList{"own-own.example.img"});

    // With the site empty, any picture below can come only from the cache file.
    pages.clear();
    // At 6 days the file is fresh and at 8 it is stale; a time one day ahead also counts as stale.
    // A stale picture is shown while it is being reloaded, and it stays when the reload fails.
    for (const auto &[days, isStale] : {std::pair(6, false), {8, true}, {-1, true}}) {
        QFile file(Files::shared().cache() + "/site-icons/" + files().first());
        ASSERT_TRUE(file.open(QFile::ReadOnly));
        file.setFileTime(world.clock.date().addDays(-days), QFile::FileModificationTime);
        // A new store has nothing in memory and must read the file.
        SiteIconStore next;
        next.request(own);
        EXPECT_FALSE(next.state(own).image.isNull());
        EXPECT_EQ(next.state(own).isLoading, isStale) << days;
        EXPECT_FALSE(load(next, own).image.isNull());
    }
}

TEST_F(SiteIconTest, APurgeDropsTheLoadsOfOwnDomainsAlone)
{
    // The separator and the space become underscores in the file name, which keeps the file inside
    // the cache folder. The hash of the icon's address is part of the name too.
    const SiteIconSource bank{"bank.example", "../a bank", "/api/icons/bank"};
    auto &store = SiteIconStore::shared();
    pages["/favicon.ico"] = {.body = picture(), .delay = 1s};
    service.troubles = {{.path = "/api/icons", .delay = 1}};
    store.request(own);
    store.request(bank);
    // Both loads must be under way before the purge, or it would have nothing to drop.
    ASSERT_TRUE(waitUntil([&] { return site.requests.size() == 2 && service.asked(bank.iconUrl) == 1; }));
    store.purgeUserIcons();
    world.advance(1s);
    load(store, bank);
    // Gives the late answer for the own site a chance to arrive; it must be neither shown nor
    // written.
    drain();
    EXPECT_TRUE(store.state(own).image.isNull());
    EXPECT_EQ(files(), QStringList{"site-.._a_bank-" + QString::number(fnv1a64(bank.iconUrl)) + ".img"});
    store.purgeUserIcons();
    EXPECT_FALSE(store.state(bank).image.isNull());
    EXPECT_EQ(files().size(), 1);
}

TEST_F(SiteIconTest, ACatalogueIconIsTriedTwiceAndThenRests)
{
    const SiteIconSource bank{"bank.example", "bank", "/api/icons/bank"};
    auto &store = SiteIconStore::shared();
    service.troubles = {{.path = "/api/icons", .status = 404}};
    // The second request joins the load already running, so the count of two below comes from one
    // load that tries twice.
    store.request(bank);
    store.request(bank);
    ASSERT_TRUE(passUntil([&] { return !store.state(bank).isLoading; }));
    EXPECT_EQ(service.asked(bank.iconUrl), 2);
    service.troubles.clear();
    // The failure rests for a minute: at 59 s the store does not ask again although the service
    // has recovered, and at 60 s it does.
    world.advance(59s);
    EXPECT_TRUE(load(store, bank).image.isNull());
    world.advance(1s);
    EXPECT_FALSE(load(store, bank).image.isNull());

    // An address with plain http is turned down before anything is sent to it.
    const int before = site.arrivals;
    EXPECT_FALSE(await(api::fetchBypassSiteIcon(site.url("/a.png").replace("https", "http"))));
    EXPECT_EQ(site.arrivals, before);
}

TEST_F(SiteIconTest, ASiteWithoutAnIconHasItsOwnInitialAndColour)
{
    SiteIcon view;
    EXPECT_EQ(view.look(), SiteIcon::Globe);
    view.setSource({"WWW.Abc.Def"});
    EXPECT_EQ(view.look(), SiteIcon::Loading);
    EXPECT_TRUE(waitUntil([&] { return view.look() == SiteIcon::Initial; }));
    EXPECT_EQ(view.initial() + view.tint().name(), "A#bf5af2");
    // Names that cannot be a site's host go straight to the initial, with no loading in between.
    for (const auto *unusable : {"machine", ".a.example", "a_b.example", "a b.example", "a.example/.."}) {
        view.setSource({unusable});
        EXPECT_EQ(view.look(), SiteIcon::Initial) << unusable;
    }
}
