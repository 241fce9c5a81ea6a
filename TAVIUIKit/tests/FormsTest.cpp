/*
 * Drives form rows and lists the way a user does, with keys, clicks, drags and the wheel, and
 * checks where the keyboard focus ends up and which rows are built. Scenes declare small QML
 * forms, some with handlers that record results in root properties. Changing lists get their rows
 * from a RowList in C++, which is handed to QML as a property and updated in place by set();
 * delegates follow through the event loop, so checks after a change wait for them.
 */
#include "TAVIUIKit/forms/RowList.h"
#include "TAVIUIKit/testing/Scene.h"

#include <gtest/gtest.h>

#include <QTest>

TEST(Forms, EveryRowIsOperatedByKeyboard)
{
    Scene scene(R"(
        GroupedForm {
            property string done
            FormSection {
                FormRow { objectName: "information"; text: "Protocol"; valueText: "TrustZuriru" }
                SwitchRow { objectName: "switch"; text: "Start at login"; onEdited: value => done += "switch " + value }
                ActionRow { objectName: "action"; text: "Language"; onClicked: done += "action" }
                ActionRow { objectName: "busy"; text: "Update"; busy: true }
            }
            FormSection {
                EditableRow {
                    id: name
                    objectName: "name"; text: "Name"; valueText: "Someone"
                    onEditAsked: { value = valueText; editing = true }
                    onEdited: text => value = text
                    onSaved: { done += value; editing = false }
                    onCancelled: editing = false
                }
            }
        })");
    // The information row has nothing to operate and the busy one can't be used now, so neither is
    // a tab stop. The round ends back on the switch, which the Space below relies on.
    EXPECT_EQ(scene.tabRound(), QStringList({"switch", "action", "name"}));

    const auto done = [&] {
        const auto done = scene.value("done").toString();
        scene.set("done", QString());
        return done;
    };
    scene.press(Qt::Key_Space);
    EXPECT_EQ(done(), "switch true");
    scene.press(Qt::Key_Tab);
    scene.press(Qt::Key_Return);
    EXPECT_EQ(done(), "action");
    scene.press(Qt::Key_Up);
    EXPECT_EQ(scene.focus(), "switch");
    scene.press(Qt::Key_Down);
    EXPECT_EQ(scene.focus(), "action");

    // Tab skips the busy row, Return starts editing with the caret at the end, Backspace drops the
    // e, Tab leaves the field and the next Return saves.
    scene.press(Qt::Key_Tab);
    scene.press(Qt::Key_Return);
    scene.press(Qt::Key_Backspace);
    scene.press(Qt::Key_Tab);
    scene.press(Qt::Key_Return);
    EXPECT_EQ(done(), "Someon");

    scene.press(Qt::Key_Return);
    scene.press(Qt::Key_Return);
    EXPECT_EQ(done(), "Someone");
    scene.type("x");
    EXPECT_EQ(scene.item("name")->property("value"), "Someone") << "the hidden field kept the keyboard";

    // The first click opens the editor, and the second must not take the focus away from its
    // field.
    scene.doubleClick("Edit");
    scene.press(Qt::Key_End);
    scene.type("x");
    EXPECT_EQ(scene.item("name")->property("value"), "Someonex") << "the second click took the keyboard";
}

TEST(Forms, AFormFollowsTheKeyboardToRowsOutOfSight)
{
    Scene scene(R"(
        GroupedForm {
            FormSection {
                Repeater {
                    model: 30
                    ActionRow { required property int index; objectName: index; text: index }
                }
            }
        })",
                {420, 400});
    // Shift+Tab from the start wraps to the last row, far below the 400 px window, so the form has
    // to scroll until that row's lower edge is in view.
    scene.press(Qt::Key_Backtab);
    EXPECT_EQ(scene.focus(), "29");
    const auto *last = scene.item("29");
    EXPECT_LE(last->mapToScene({0, last->height()}).y(), 400);
    scene.press(Qt::Key_Home);
    EXPECT_EQ(scene.value("contentY"), 0);
}

TEST(Forms, RowsComeGoAndMoveWithoutBeingMadeAnew)
{
    RowList list;
    const auto show = [&list](const QStringList &titles) {
        QList<RowList::Row> rows;
        // The lower-case title is the row's key, so A after a is the same row with a new text.
        for (const auto &title : titles)
            rows << RowList::Row{title.toLower(), title};
        list.set(rows);
        settle();
    };
    show({"a", "b", "c"});
    Scene scene(R"(
        FormSection {
            id: section
            property var list: null
            property int made: 0
            Repeater {
                model: section.list
                ActionRow {
                    required property string modelData
                    objectName: modelData.toLowerCase()
                    text: modelData
                    Component.onCompleted: section.made++
                }
            }
        })");
    scene.set("list", QVariant::fromValue(&list));
    // Rows are 44 high, so row i belongs at 44 * i; it waits because rows may need time to get
    // there.
    const auto stand = [&](const QStringList &order) {
        return waitUntil([&] {
            for (int i = 0; i < order.size(); ++i)
                if (scene.item(order[i])->y() != 44 * i)
                    return false;
            return true;
        });
    };
    EXPECT_TRUE(stand({"a", "b", "c"}));
    show({"c", "A", "d"});
    EXPECT_TRUE(stand({"c", "a", "d"}));
    EXPECT_EQ(scene.item("a")->property("text"), "A");
    show({"d", "c", "e", "A"});
    EXPECT_TRUE(stand({"d", "c", "e", "a"}));
    // First a, b and c, then d, then e: five in total. A move done as a removal and an insertion
    // would count higher.
    EXPECT_EQ(scene.value("made"), 5);
}

TEST(Forms, TheWheelScrollsAndTheMouseMarks)
{
    Scene scene(R"(
        ScrollArea {
            objectName: "area"
            SelectableLabel { objectName: "text"; text: "line\n".repeat(200) }
        })");
    // The drag goes up 100 px in small steps, as a flick would, yet has to mark text and leave
    // contentY at 0.
    QTest::mousePress(&scene.view(), Qt::LeftButton, {}, {25, 300});
    for (int y = 290; y > 200; y -= 10)
        QTest::mouseMove(&scene.view(), {25, y});
    QTest::mouseRelease(&scene.view(), Qt::LeftButton, {}, {25, 200});
    EXPECT_EQ(scene.value("contentY"), 0);
    EXPECT_NE(scene.item("text")->property("selectedText"), "");
    scene.scroll("area", 2);
    EXPECT_GT(scene.value("contentY").toInt(), 100);
}

TEST(Forms, ALazyListBuildsWhatIsInSightAndIsWalkedInOrder)
{
    QList<RowList::Row> rows;
    for (int i = 0; i < 2000; ++i)
        rows << RowList::Row{QString::number(i), QString("site %1").arg(i), i < 3 ? "Today" : "Earlier"};
    RowList list;
    list.set(rows);
    Scene scene(R"(
        LazyList {
            focus: true
            delegate: LazyRow { id: row; required property string modelData; ActionRow { text: row.modelData } }
        })",
                {420, 300});
    scene.set("model", QVariant::fromValue(&list));
    ASSERT_TRUE(scene.waitFor("site 3"));
    EXPECT_EQ(scene.texts().first(6), QStringList({"Today", "site 0", "site 1", "site 2", "Earlier", "site 3"}));

    // Keeps site 1 and everything from site 4 on; Today is left with one row but keeps its
    // heading.
    list.set(rows.sliced(1, 1) + rows.sliced(4));
    EXPECT_TRUE(
        waitUntil([&] { return scene.texts().mid(0, 4) == QStringList{"Today", "site 1", "Earlier", "site 4"}; }));

    scene.press(Qt::Key_End);
    scene.click("site 1999");
    for (int i = 1998; i > 1970; --i) {
        scene.press(Qt::Key_Up);
        ASSERT_EQ(scene.focus(), QString("site %1").arg(i));
    }
    // About 2000 rows were given, yet few may exist even after the jump to the end and 28 steps
    // up.
    EXPECT_LT(scene.texts().size(), 40);
}

TEST(Forms, TheKeyboardMovesOnFromARowThatIsDeleted)
{
    QList<RowList::Row> rows;
    for (const auto *site : {"one", "two", "three", "four"})
        rows << RowList::Row{site, site, {}};
    RowList list;
    list.set(rows);
    Scene scene(R"(
        LazyList {
            focus: true
            delegate: LazyRow {
                id: row
                required property string modelData
                Loader { width: parent.width; sourceComponent: ActionRow { text: row.modelData } }
            }
        })");
    scene.set("model", QVariant::fromValue(&list));
    scene.tabTo("two");
    // Focus came by Tab, so it goes on to the next row and keeps its ring.
    list.set({rows[0], rows[2], rows[3]});
    EXPECT_TRUE(waitUntil([&] { return scene.focus() == "three"; }));
    EXPECT_EQ(scene.item("three")->property("visualFocus"), true);
    // Both changes come without a turn of the event loop between them. No row follows three any
    // more, so the focus goes back to one.
    list.set({rows[0], rows[2]});
    list.set({rows[0]});
    EXPECT_TRUE(waitUntil([&] { return scene.focus() == "one"; }));

    list.set(rows);
    scene.click("two");
    // After a mouse click the focus goes to the list itself, not to row three, so a key meant for
    // the old row can't act on another.
    list.set({rows[0], rows[2]});
    EXPECT_TRUE(waitUntil([&] { return scene.view().activeFocusItem() == scene.view().rootObject(); }))
        << "Return would delete the next one";
}

TEST(Forms, TheKeyboardLeavesARowThatGoesOnceItIsSaved)
{
    Scene scene(R"(
        Column {
            property bool isNew: true
            ActionRow { text: "Name" }
            EditableRow {
                text: "E-mail"
                visible: isNew
                onEditAsked: editing = true
                onSaved: isNew = editing = false
            }
            ActionRow { text: "Sign out" }
        })");
    // Saving clears isNew, which hides the row that holds the focus; it goes to Name above rather
    // than Sign out below.
    scene.click("Edit");
    scene.press(Qt::Key_Return);
    EXPECT_EQ(scene.focus(), "Name") << "another Return may come";
    EXPECT_EQ(scene.item("Name")->property("visualFocus"), true);
}
