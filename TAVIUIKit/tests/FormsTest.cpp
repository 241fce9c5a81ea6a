#include "TAVIUIKit/forms/RowList.h"
#include "TAVIUIKit/tests/Scene.h"

#include <gtest/gtest.h>

TEST(Forms, EveryRowIsOperatedByKeyboard)
{
    Scene scene(R"(
        GroupedForm {
            property string done
            FormSection {
                FormRow { objectName: "information"; text: "Protocol"; value: "TrustZuriru" }
                SwitchRow { objectName: "switch"; text: "Start at login"; onAsked: value => done += "switch " + value }
                ActionRow { objectName: "action"; text: "Language"; onClicked: done += "action" }
                ActionRow { objectName: "busy"; text: "Update"; busy: true }
            }
            FormSection {
                EditableRow {
                    id: name
                    objectName: "name"; text: "Name"; value: "Someone"
                    onEditAsked: { edited = value; editing = true }
                    onTyped: text => edited = text
                    onSaved: { done += edited; editing = false }
                    onCancelled: editing = false
                }
            }
        })");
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

    scene.press(Qt::Key_Tab);
    scene.press(Qt::Key_Return);
    scene.press(Qt::Key_End);
    scene.press(Qt::Key_Backspace);
    scene.press(Qt::Key_Tab);
    scene.press(Qt::Key_Return);
    EXPECT_EQ(done(), "Someon");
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
    EXPECT_EQ(scene.value("made"), 5);
}
