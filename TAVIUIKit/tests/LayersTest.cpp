#include "TAVIUIKit/tests/Scene.h"

#include <gtest/gtest.h>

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
    scene.press(Qt::Key_Escape);
    EXPECT_EQ(scene.value("asked"), 1) << "a layer that is leaving asks again";
    EXPECT_TRUE(scene.focus() == "below");

    scene.set("open", true);
    scene.click("below");
    EXPECT_EQ(scene.value("asked"), 2);
    EXPECT_EQ(scene.value("clicks"), 0);
}
