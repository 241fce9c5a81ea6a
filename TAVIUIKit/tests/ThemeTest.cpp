#include "TAVIUIKit/testing/Scene.h"

#include "Platform/defaults/Defaults.h"
#include "TAVIUIKit/theme/Appearance.h"
#include "TAVIUIKit/theme/Theme.h"

#include <gtest/gtest.h>

TEST(ThemeTest, OnlyLightIsLight)
{
    const TestWorld world;
    EXPECT_TRUE(appThemeIsDark());
    for (const auto &[stored, dark] : {std::pair("light", false), {"dark", true}, {"Light", true}, {"", true}}) {
        Defaults::standard().set("tavi.appTheme", stored);
        EXPECT_EQ(appThemeIsDark(), dark) << stored;
    }
}

TEST(ThemeTest, AChoiceCountsEverywhereAtOnceButWhereALookIsFixed)
{
    applyAppAppearance(true);
    Scene scene(R"(
        Column {
            property color text: Theme.primaryText
            property color kept: fixed.Theme.primaryText
            TaviThemePicker { id: picker; property string choice: value }
            Item { Theme.dark: true; Item { id: fixed } }
            property string choice: picker.choice
        })");
    EXPECT_EQ(scene.value("choice"), "dark");
    scene.press(Qt::Key_Tab);
    scene.press(Qt::Key_Left);
    EXPECT_EQ(scene.value("choice"), "light");
    EXPECT_EQ(Defaults::standard().get<QString>("tavi.appTheme"), "light");
    EXPECT_EQ(scene.value("text").value<QColor>(), QColor("#15171c"));
    EXPECT_EQ(scene.value("kept").value<QColor>(), QColor("white"));
    applyAppAppearance(true);
}

TEST(ThemeTest, TheTextOfEveryButtonCanBeReadInBothLooks)
{
    Scene scene(R"(
        ActionButton {
            property int hue
            property color below: Qt.tint(Theme.appBackgroundBottom, fill)
            tint: [Theme.accentFill, Theme.successAccent, Theme.warningAccent, Theme.errorAccent, Theme.secondaryText][hue]
        })");
    for (const bool dark : {false, true}) {
        applyAppAppearance(dark);
        for (int kind = 0; kind < 4; ++kind) {
            for (int hue = 0; hue < 5; ++hue) {
                scene.set("kind", kind);
                scene.set("hue", hue);
                EXPECT_GE(Theme::contrast(scene.value("ink").value<QColor>(), scene.value("below").value<QColor>()),
                          4.5)
                    << "dark " << dark << ", kind " << kind << ", hue " << hue;
            }
        }
    }
    EXPECT_NEAR(Theme::contrast("#767676", "white"), 4.54, 0.01);
}
