/*
 * Runs display code against edge cases, from web images and QR codes to meteors, flipping texts,
 * progress and a chart. Plain classes are called directly, while QML components are built from a
 * snippet in a Scene, driven by property changes, clicks and keys, and read back through
 * properties or visible texts. Where a result needs the event loop, settle() or waitUntil() stands
 * between the action and its check.
 */
#include "TAVIUIKit/testing/Scene.h"

#include "Platform/testing/TestServer.h"
#include "Platform/trust/TrustRoots.h"
#include "TAVIUIKit/display/ChartBar.h"
#include "TAVIUIKit/display/QrImage.h"
#include "TAVIUIKit/display/RemoteImage.h"
#include "TAVIUIKit/surfaces/MeteorEngine.h"

#include <gtest/gtest.h>

#include <QBuffer>

TEST(Display, RemoteImagesAreOnlyPixelsFromTheWeb)
{
    const TestWorld world;
    const TestAuthority authority;
    TrustRoots::shared().add(authority.certificate());
    TestServer server(authority.issue({"localhost"}));
    QBuffer png;
    QImage(2, 2, QImage::Format_RGB32).save(&png, "png");
    // Each bad answer is wrong in one way: /missing has status 404 but still carries the PNG, and
    // /drawing has status 200 but carries an SVG.
    server.answer = [&](const Request &request) {
        return TestAnswer{.status = request.url == "/missing" ? 404 : 200,
                          .body = request.url == "/drawing" ? "<svg xmlns='http://www.w3.org/2000/svg' width='9'/>"
                                                            : png.data()};
    };
    RemoteImage image;
    const auto shows = [&](const QString &address) {
        image.setAddress(address);
        settle();
        waitUntil([&] { return !image.isLoading(); });
        return image.isReady();
    };
    EXPECT_TRUE(shows(server.url("/picture")));
    EXPECT_FALSE(shows(server.url("/drawing")));
    EXPECT_FALSE(shows(server.url("/missing")));
    QTemporaryFile local;
    // Holds the same bytes that passed from the server, so a refusal below comes from the address;
    // flush() puts them on disk while the file stays open.
    ASSERT_TRUE(local.open() && local.write(png.data()) && local.flush());
    EXPECT_FALSE(shows("file://" + local.fileName()));
    EXPECT_FALSE(shows(local.fileName()));
    EXPECT_EQ(server.requests.size(), 3);
}

TEST(Display, ATextTooLongForACodeGivesNone)
{
    // Eight characters fit the smallest QR code, 21 modules a side; with a margin of 2 on both
    // sides and one pixel a module that gives 25.
    EXPECT_EQ(QrImage::encode("K4-77-QZ").width(), 21 + 2 * 2);
    EXPECT_FALSE(QrImage::encode(QString(2331, 'a')).isNull());
    EXPECT_TRUE(QrImage::encode(QString(2332, 'a')).isNull());
    // This letter takes two bytes in UTF-8, so 1200 of them need 2400, above the 2331 that still
    // fitted.
    EXPECT_TRUE(QrImage::encode(QString(1200, QChar(0x44f))).isNull()) << "counted characters, not bytes";
}

TEST(Display, MeteorsFallAndBurst)
{
    MeteorEngine engine;
    const QSizeF size(300, 200);
    engine.step(100, size);
    EXPECT_TRUE(engine.meteors().empty());
    engine.step(160, size);
    EXPECT_TRUE(engine.meteors().empty()) << "a long gap let meteors pile up";

    bool burst = false;
    for (double now = 160; now < 170; now += 0.02) {
        engine.step(now, size);
        // Meteors may drift 60 past either side, x from -60 to 360, but have to be gone before y
        // reaches 200.
        for (const auto &meteor : engine.meteors())
            EXPECT_TRUE(meteor.y < size.height() && std::abs(meteor.x - 150) < 210);
        for (const auto &drop : engine.drops())
            EXPECT_TRUE(drop.life > 0 && drop.life <= 1);
        burst |= !engine.drops().empty();
    }
    EXPECT_TRUE(burst);
    EXPECT_LT(engine.meteors().size(), 15u);

    MeteorEngine narrow;
    for (double now = 0; now < 2; now += 0.02)
        narrow.step(now, QSizeF(0, 200));
    EXPECT_TRUE(narrow.meteors().empty());
}

TEST(Display, HalvesOfASubtitleTakeTurns)
{
    // The separator is the arrow with a space on both sides, and empty pieces are dropped; with no
    // piece left, the raw text is shown as it is.
    const struct {
        QString raw, first;
        int pieces;
    } cases[] = {{"one ⇄ two", "one", 2},
                 {"one ⇄ two ⇄ three", "one", 3},
                 {"one ⇄ ", "one", 1},
                 {"one⇄two", "one⇄two", 1},
                 {" ⇄ ", " ⇄ ", 0}};
    Scene scene(R"(SubtitleFlipView { objectName: "flip" })");
    for (const auto &[raw, first, pieces] : cases) {
        scene.set("raw", raw);
        EXPECT_EQ(scene.value("pieces").toList().size(), pieces) << qPrintable(raw);
        EXPECT_EQ(scene.value("shown"), first);
    }
}

TEST(Display, TwoTextsTakeTurnsWithoutMotionToo)
{
    Scene scene(R"(FlipText { text1: "one"; text2: "two\nlines"; intervalMs: 1 })");
    scene.world().desktop.reducesMotion = true;
    // Taken while the one-line text shows, so it must already leave room for the two lines of the
    // other.
    const auto height = scene.value("implicitHeight");
    EXPECT_EQ(scene.value("showSecond"), false);
    EXPECT_TRUE(waitUntil([&] { return scene.value("showSecond").toBool(); }));
    EXPECT_EQ(scene.value("implicitHeight"), height) << "what lies below jumps";
}

TEST(Display, AProgressLineFollowsAValueThatNeverRests)
{
    // The value changes throughout its 10 s, so a bar that waited for it to settle would still be
    // near 0 when the value passes 0.5.
    Scene scene(R"(ProgressLine {
        readonly property real shown: children[0].width / width
        NumberAnimation on value { from: 0; to: 1; duration: 10000 }
    })");
    EXPECT_TRUE(waitUntil([&] { return scene.value("shown").toDouble() > 0.05; }));
    EXPECT_LT(scene.value("value").toDouble(), 0.5);
}

TEST(Display, MotionStopsWhereNobodyWantsIt)
{
    Scene scene(R"(Item { property bool moves: Motion.allowed })");
    EXPECT_EQ(scene.value("moves"), true);
    scene.world().desktop.reducesMotion = true;
    settle();
    EXPECT_EQ(scene.value("moves"), false);
    scene.world().desktop.reducesMotion = false;
    settle();
    EXPECT_EQ(scene.value("moves"), true);
    scene.view().hide();
    EXPECT_EQ(scene.value("moves"), false);
    scene.view().show();
    EXPECT_EQ(scene.value("moves"), true);
    scene.view().rootObject()->setVisible(false);
    EXPECT_EQ(scene.value("moves"), false);
}

TEST(Display, ABarOfAChartIsChosenByClickOrKeys)
{
    Scene scene("BarChart { onEdited: chosen => value = chosen }", {300, 160});
    scene.set("bars",
              QVariant::fromValue(QList<ChartBar>{{0.5, "2 GB", "1 Mar"}, {0, "0 B", "2 Mar"}, {1, "4 GB", "3 Mar"}}));
    scene.click(QPoint(50, 100));
    EXPECT_TRUE(scene.sees("2 GB") && scene.sees("1 Mar"));
    scene.press(Qt::Key_Right);
    EXPECT_TRUE(scene.sees("0 B"));
    // A click on the bar already chosen clears the choice, which is -1; from there Left and then
    // Right end on the last bar, index 2.
    scene.click(QPoint(150, 100));
    EXPECT_EQ(scene.value("value"), -1);
    scene.press(Qt::Key_Left);
    scene.press(Qt::Key_Right);
    EXPECT_EQ(scene.value("value"), 2);
    scene.press(Qt::Key_Escape);
    EXPECT_EQ(scene.texts(), QStringList());
}
