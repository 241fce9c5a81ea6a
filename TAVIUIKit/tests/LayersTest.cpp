/*
 * Opens modal layers, sheets, dialogs and toasts over a page and checks who gets the keyboard and
 * the mouse. A layer is shown by the property bound to its value; on Escape, an outside click or
 * the closing of its window it emits dismissed, and the scene's handler clears that property.
 * Focus passes into the layer on opening and back on closing, so the order of steps matters. Where
 * a check depends on a layer having gone, waitUntil() comes first.
 */
#include "TAVIUIKit/testing/Scene.h"

#include <gtest/gtest.h>

#include <QGuiApplication>
#include <QTest>

TEST(Layers, NothingBelowAnOpenLayerIsReached)
{
    Scene scene(R"(
        Item {
            property var open: null
            property int clicks: 0
            property int asked: 0
            Rectangle {
                objectName: "below"; width: 100; height: 100; activeFocusOnTab: true; focus: true
                TapHandler { onTapped: clicks++ }
            }
            ModalLayer {
                value: open
                onDismissed: { asked++; open = null }
                Item {
                    Rectangle { objectName: "first"; x: 200; width: 100; height: 100; activeFocusOnTab: true
                        MouseArea { anchors.fill: parent } }
                    Rectangle { objectName: "second"; x: 200; y: 200; width: 100; height: 100; activeFocusOnTab: true }
                }
            }
        })");
    EXPECT_EQ(scene.focus(), "below");
    scene.set("open", true);
    EXPECT_EQ(scene.tabRound(), QStringList({"first", "second"}));
    scene.click("first");
    EXPECT_EQ(scene.value("asked"), 0);

    scene.press(Qt::Key_Escape);
    EXPECT_EQ(scene.value("asked"), 1);
    EXPECT_EQ(scene.focus(), "below");
    // The layer may still be on its way out here, and a second Escape must not emit dismissed
    // again.
    scene.press(Qt::Key_Escape);
    EXPECT_EQ(scene.value("asked"), 1) << "a layer that is leaving asks again";

    scene.set("open", true);
    // This point lies outside the layer's content: the click asks for dismissal once and is
    // swallowed, so the TapHandler underneath doesn't count it.
    scene.click("below");
    EXPECT_EQ(scene.value("asked"), 2);
    EXPECT_EQ(scene.value("clicks"), 0);
}

TEST(Layers, ASheetOverASheetClosesAlone)
{
    Scene scene(R"(
        Item {
            property bool outer: true
            property bool inner: false
            property int asked: 0
            Sheet {
                value: outer; title: "Outer"
                onDismissed: { asked++; outer = false }
                Item {
                    implicitWidth: 200; implicitHeight: 200
                    ActionButton { objectName: "open"; text: "open"; onClicked: inner = true; focus: true }
                    Sheet {
                        value: inner
                        onDismissed: { asked++; inner = false }
                        Item { implicitWidth: 100; implicitHeight: 100
                            ActionButton { objectName: "within"; text: "within"; focus: true } }
                    }
                }
            }
        })");
    EXPECT_EQ(scene.focus(), "open");
    // Return presses the focused button, which opens the inner sheet from within the outer one;
    // the inner sheet then has the keyboard and the tab round to itself.
    scene.press(Qt::Key_Return);
    EXPECT_EQ(scene.focus(), "within");
    EXPECT_EQ(scene.tabRound(), QStringList("within"));
    // One Escape closes just the innermost sheet and puts the focus back on the button that opened
    // it; asked ends at 2, one for each sheet.
    scene.press(Qt::Key_Escape);
    EXPECT_EQ(scene.value("inner"), false);
    EXPECT_EQ(scene.value("outer"), true);
    EXPECT_EQ(scene.focus(), "open");
    scene.press(Qt::Key_Escape);
    EXPECT_EQ(scene.value("outer"), false);
    EXPECT_EQ(scene.value("asked"), 2);
}

TEST(Layers, OneThatOpensBelowAnotherWaitsForTheKeyboard)
{
    // The z value decides which layer is on top, not the order of declaration: high comes first
    // but has z 1.
    Scene scene(R"(
        Item {
            property bool high: true
            property bool low: false
            ActionButton { objectName: "page"; focus: true }
            ModalLayer { z: 1; value: high; onDismissed: high = false; ActionButton { objectName: "high"; focus: true } }
            ModalLayer { value: low; onDismissed: low = false; ActionButton { objectName: "low"; focus: true } }
        })");
    // Opens under high, so it must not take the focus; it gets it when high has gone.
    scene.set("low", true);
    EXPECT_EQ(scene.focus(), "high");
    scene.press(Qt::Key_Escape);
    EXPECT_TRUE(waitUntil([&] { return scene.focus() == "low"; }));
    scene.press(Qt::Key_Escape);
    ASSERT_TRUE(waitUntil([&] { return !scene.sees("low"); }));

    // A card shows in every window, and may be answered in another one.
    scene.set("high", true);
    scene.set("low", true);
    // Another window comes up before high is closed, so the focus can't simply be handed on in the
    // active window; on return it has to be on low, not on the page.
    const Scene other("Item {}");
    scene.set("high", false);
    ASSERT_TRUE(waitUntil([&] { return !scene.sees("high"); }));
    scene.turnTo(scene.view());
    EXPECT_EQ(scene.focus(), "low");
}

TEST(Layers, ASheetTooLargeForItsWindowGetsItsOwn)
{
    // A minimum width of 460 doesn't fit the 320 px window, so the sheet gets a window of its own.
    // The minimum height of 4600 has to give way to the height the screen has available.
    Scene scene(R"(
        Item {
            property bool open: false
            property int asked: 0
            ActionButton { objectName: "below"; focus: true }
            Sheet {
                value: open; title: "Devices"; minimumWidth: 460; minimumHeight: 4600
                onDismissed: { asked++; open = false }
                Item { objectName: "screen" }
            }
        })",
                {320, 480});
    const auto windows = [] {
        QList<QWindow *> shown;
        for (auto *window : QGuiApplication::topLevelWindows())
            if (window->isVisible())
                shown << window;
        return shown;
    };
    const auto before = windows();
    scene.set("open", true);
    auto with = windows();
    ASSERT_EQ(with.size(), before.size() + 1);
    // Leaves the sheet's window at index 0, as long as the scene's view was the one visible window
    // before.
    with.removeOne(&scene.view());
    EXPECT_EQ(with[0]->transientParent(), &scene.view());
    EXPECT_EQ(with[0]->modality(), Qt::WindowModal);
    EXPECT_EQ(with[0]->width(), 460);
    EXPECT_LT(with[0]->height(), with[0]->screen()->availableGeometry().height()) << "its foot can be reached";
    // The page is dimmed while the sheet has its own window; the check waits because the shade may
    // take time to appear.
    EXPECT_TRUE(waitUntil([&] { return scene.view().grabWindow().pixelColor(160, 240).lightness() < 200; }));
    const QImage below = scene.view().grabWindow();
    // A point low in the window and one near its top edge have the same colour, so the sheet's
    // body isn't drawn here a second time.
    EXPECT_EQ(below.pixel(160, 400), below.pixel(160, 2)) << "an empty sheet lies over the window";
    with[0]->close();
    EXPECT_EQ(scene.value("asked"), 1);
    EXPECT_TRUE(waitUntil([&] { return windows() == before; }));
    // Checked again once the window has gone: the closing that follows from open being false must
    // not emit dismissed a second time.
    EXPECT_EQ(scene.value("asked"), 1);

    scene.set("open", true);
    with = windows();
    with.removeOne(&scene.view());
    // The key goes straight to the sheet's own window, not through the scene.
    QTest::keyClick(with[0], Qt::Key_Escape);
    EXPECT_EQ(scene.value("asked"), 2);
}

TEST(Layers, ADialogDismissesBeforeItsActionRuns)
{
    Scene scene(R"(
        Item {
            property string question: "first"
            property string done
            AlertDialog {
                value: question; title: question
                onDismissed: { done += "dismissed "; question = "" }
                actions: [
                    AlertAction { text: "Cancel"; cancels: true; onTriggered: done += "cancelled " },
                    AlertAction { text: "Go on"; onTriggered: { done += "went "; question = "second" } }
                ]
            }
        })");
    scene.press(Qt::Key_Return);
    // Return runs Go on, but dismissed comes first: its handler empties question, and the action
    // then sets it to second. The other way round, the new question would be wiped and no second
    // dialog would show.
    EXPECT_EQ(scene.value("done"), "dismissed went ");
    EXPECT_EQ(scene.value("question"), "second");
    scene.press(Qt::Key_Tab);
    scene.press(Qt::Key_Return);
    EXPECT_EQ(scene.value("done"), "dismissed went dismissed cancelled ");
    scene.set("question", "third");
    // Escape emits dismissed alone; the action marked cancels doesn't run.
    scene.press(Qt::Key_Escape);
    EXPECT_EQ(scene.value("done"), "dismissed went dismissed cancelled dismissed ");
}

TEST(Layers, ADoubleClickNeitherAnswersNorClosesWhatItHasOpened)
{
    Scene scene(R"(
        Item {
            property bool asks: false
            property int times: 0
            ActionButton { text: "Beside"; onClicked: asks = true }
            ActionButton { anchors.centerIn: parent; width: 300; height: 300; text: "Below"; onClicked: asks = true }
            AlertDialog {
                value: asks; title: "Question"
                onDismissed: asks = false
                actions: AlertAction { text: "Go on"; onTriggered: times++ }
            }
        })");
    for (const auto *opener : {"Beside", "Below"}) {
        // One opener lies beside the dialog and the other under it, so the second click lands on
        // the shade in one case and on the dialog in the other; neither may close or answer it.
        scene.doubleClick(opener);
        EXPECT_EQ(scene.value("asks"), true) << opener;
        // Here the second click must not fall through to the button underneath and ask again;
        // times ends at one answer for each opener.
        scene.doubleClick("Go on");
        EXPECT_EQ(scene.value("asks"), false) << opener;
    }
    EXPECT_EQ(scene.value("times"), 2);
}

TEST(Layers, ASheetsOwnWindowGivesWayToALayerAbove)
{
    Scene scene(R"(
        Item {
            property bool open: false
            property bool wall: false
            Sheet { value: open; minimumWidth: 460; Item {} }
            ModalLayer { z: 100; value: wall; Item {} }
        })",
                {320, 480});
    scene.set("open", true);
    ASSERT_TRUE(QGuiApplication::modalWindow());
    // A modal window blocks input to the view, so a layer at z 100 there couldn't be used. The
    // sheet's window gives way and later comes back, since open stays true throughout.
    scene.set("wall", true);
    EXPECT_FALSE(QGuiApplication::modalWindow());
    scene.set("wall", false);
    EXPECT_TRUE(waitUntil([] { return QGuiApplication::modalWindow(); }));
}

TEST(Layers, AToastCanBeUndoneByKeyboardOnlyWhileItIsThere)
{
    Scene scene(R"(
        Item {
            property var toast: ({ title: "Site allowed" })
            property int times: 0
            ActionButton { objectName: "page"; focus: true }
            Toast { objectName: "toast"; value: toast; onUndone: { times++; toast = null } }
        })");
    // The toast comes first although it is declared after page; the round ends on it, so Space
    // undoes without a further Tab.
    EXPECT_EQ(scene.tabRound(), QStringList({"toast", "page"}));
    EXPECT_EQ(scene.focus(), "toast");
    scene.press(Qt::Key_Space);
    EXPECT_EQ(scene.value("times"), 1);
    // Undoing sets toast to null, and its tab stop goes with it.
    EXPECT_EQ(scene.tabRound(), QStringList("page"));
}

TEST(Layers, WaitingLeavesNothingToReachAndNoWayOut)
{
    Scene scene(R"(
        Item {
            property bool waits: false
            ActionButton { objectName: "below"; focus: true }
            ModalLayer { value: waits; dismissable: false; onDismissed: waits = false; Item {} }
        })");
    scene.set("waits", true);
    // The layer's content has no control, so the round finds a single stop without an objectName.
    EXPECT_EQ(scene.tabRound(), QStringList(""));
    // With dismissable false, neither Escape nor a click outside may emit dismissed, or the
    // handler would have cleared waits.
    scene.press(Qt::Key_Escape);
    scene.click("below");
    EXPECT_EQ(scene.value("waits"), true);
    scene.set("waits", false);
    EXPECT_EQ(scene.focus(), "below");
}

TEST(Layers, ASheetTakesTheKeysAtOnceAndGivesThemBackWithTheirRing)
{
    Scene scene(R"(
        Item {
            property bool open: false
            ActionButton { text: "Open"; onClicked: open = true }
            Sheet {
                value: open; title: "Languages"; minimumWidth: 300
                onDismissed: open = false
                GroupedForm {
                    objectName: "form"
                    FormSection { Repeater { model: 30; ActionRow { required property int index; objectName: index } } }
                }
            }
        })");
    scene.tabTo("Open");
    scene.press(Qt::Key_Return);
    // The 30 rows have to be laid out first, or PageDown would have nothing to scroll.
    ASSERT_TRUE(waitUntil([&] { return scene.item("form")->property("contentHeight").toInt() > 1000; }));
    // Sent without a Tab or click in the sheet, so its form must already have the keyboard.
    scene.press(Qt::Key_PageDown);
    EXPECT_GT(scene.item("form")->property("contentY").toInt(), 400);
    scene.press(Qt::Key_Home);
    // Down goes to row 0 and not to row 1, because no row had the focus before.
    scene.press(Qt::Key_Down);
    EXPECT_EQ(scene.focus(), "0");
    scene.press(Qt::Key_Escape);
    ASSERT_TRUE(waitUntil([&] { return !scene.sees("form"); }));
    // Reached by Tab, the button had its ring when the sheet opened, and it must get it back along
    // with the focus.
    EXPECT_EQ(scene.item("Open")->property("visualFocus"), true);
}
