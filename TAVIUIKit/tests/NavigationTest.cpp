#include "TAVIUIKit/testing/Scene.h"

#include <gtest/gtest.h>

#include <QTest>

TEST(Navigation, ThePathAloneDecidesWhichPageIsOpen)
{
    Scene scene(R"(
        PageStack {
            id: stack
            property var route: ["settings"]
            readonly property string page: currentItem.objectName
            property int made: 0
            path: route
            first: Item { objectName: "main" }
            pages: ({ settings: settings, sites: sites, exceptions: exceptions })
            Component { id: settings; Item { objectName: "settings"; Component.onCompleted: stack.made++
                ActionButton { focus: true } } }
            Component { id: sites; Item { objectName: "sites" } }
            Component { id: exceptions; Item { objectName: "exceptions" } }
        })");
    const struct {
        QStringList route;
        QString page;
    } steps[] = {
        {{"settings", "exceptions"}, "exceptions"},
        {{"settings", "exceptions", "sites"}, "sites"},
        {{"settings", "exceptions"}, "exceptions"},
        {{"settings", "sites"}, "sites"},
        {{"settings"}, "settings"},
        {{}, "main"},
    };
    EXPECT_EQ(scene.value("page"), "settings");
    for (const auto &[route, page] : steps) {
        scene.set("route", route);
        EXPECT_EQ(scene.value("page"), page);
        EXPECT_EQ(scene.value("depth"), route.size() + 1);
    }
    EXPECT_EQ(scene.value("made"), 1) << "a page that stayed open was made again";
}

TEST(Navigation, APageLeftBehindIsNotReached)
{
    Scene scene(R"(
        PageStack {
            focus: true
            property var route: []
            path: route
            onBack: route = []
            first: FocusScope { ActionButton { objectName: "behind"; focus: true } }
            pages: ({ next: next })
            Component { id: next; Item { objectName: "next"; PageHeader { objectName: "header"; canGoBack: true; onBack: route = [] } } }
        })");
    EXPECT_EQ(scene.focus(), "behind");
    scene.set("route", QStringList("next"));
    EXPECT_TRUE(waitUntil([&] { return !scene.value("busy").toBool(); }));
    EXPECT_EQ(scene.focus(), "header");
    EXPECT_EQ(scene.tabRound(), QStringList("header"));
    scene.press(Qt::Key_Return);
    EXPECT_EQ(scene.value("depth"), 1);
    EXPECT_TRUE(waitUntil([&] { return !scene.value("busy").toBool(); }));
    EXPECT_EQ(scene.focus(), "behind");
    EXPECT_EQ(scene.tabRound(), QStringList("behind"));

    scene.set("route", QStringList("next"));
    EXPECT_TRUE(waitUntil([&] { return !scene.value("busy").toBool(); }));
    scene.press(Qt::Key_Escape);
    EXPECT_EQ(scene.value("depth"), 1);
}

TEST(Navigation, APagerWhosePageHasGoneBeginsAnew)
{
    Scene scene(R"(
        Pager {
            property int kept: 5
            onKeptChanged: cards.remove(kept, cards.count - kept)
            model: ListModel { id: cards }
            delegate: Item { width: PathView.view.width; height: 100 }
            Component.onCompleted: { for (let i = 0; i < 5; ++i) cards.append({ card: i }) }
        })");
    scene.set("index", 3);
    scene.set("kept", 4);
    EXPECT_EQ(scene.value("index"), 3);
    scene.set("kept", 2);
    EXPECT_EQ(scene.value("index"), 0);
}

TEST(Navigation, ArrowKeysMoveThroughTabsAndPages)
{
    Scene scene(R"(
        Column {
            property string tab: "b"
            property alias page: pager.index
            TabBar {
                objectName: "tabs"; width: 400
                options: ["a", "b", "c"].map(value => ({ value, text: value, symbol: "gear" }))
                value: tab
                onEdited: value => tab = value
            }
            Pager {
                id: pager; objectName: "pager"; width: 400; model: 3
                delegate: Item { width: PathView.view.width; height: 100 }
            }
        })");
    EXPECT_EQ(scene.tabRound(), QStringList({"tabs", "pager"}));
    scene.press(Qt::Key_Right);
    scene.press(Qt::Key_Right);
    EXPECT_EQ(scene.value("tab"), "c");
    scene.press(Qt::Key_Left);
    EXPECT_EQ(scene.value("tab"), "b");

    scene.press(Qt::Key_Tab);
    scene.press(Qt::Key_Left);
    EXPECT_TRUE(waitUntil([&] { return scene.value("page") == 2; })) << "the first page follows the last";
    scene.press(Qt::Key_Right);
    EXPECT_TRUE(waitUntil([&] { return scene.value("page") == 0; }));
}

TEST(Navigation, PagesStandStillUnderTheKeyboardAlsoAfterAChangeOfWindow)
{
    Scene scene(R"(
        Pager {
            objectName: "pager"; interval: 10; model: 3
            delegate: Item { width: PathView.view.width; height: 100 }
        })");
    scene.tabTo("pager");
    QQuickWindow other;
    const Hands hands(other);
    scene.turnTo(scene.view());
    EXPECT_EQ(scene.value("visualFocus"), true);
    const auto page = scene.value("index");
    QTest::qWait(100);
    EXPECT_EQ(scene.value("index"), page);
}

TEST(Navigation, ASlidingPageKeepsWhatItShowed)
{
    Scene scene(R"(
        PageSlider {
            property string turn: "one"
            readonly property string shown: currentItem.page
            page: turn
            Label { property string page; text: page }
        })");
    EXPECT_EQ(scene.value("shown"), "one");
    scene.set("turn", "two");
    EXPECT_EQ(scene.value("shown"), "two");
}
