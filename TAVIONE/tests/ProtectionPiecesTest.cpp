#include "Platform/testing/TestWorld.h"
#include "Platform/texts/Texts.h"
#include "TAVIONE/protection/ProtectionWeekChart.h"

#include <gtest/gtest.h>

TEST(ProtectionPiecesTest, ADayIsNamedInTheLanguageInUse)
{
    TestWorld world;
    const auto thursday = QDateTime({2026, 3, 5}, {0, 30});
    world.clock.setNow(double(thursday.toSecsSinceEpoch()));
    EXPECT_EQ(ProtectionWeekChart::dayLabels(0), QStringList());
    EXPECT_EQ(ProtectionWeekChart::dayLabels(4), QStringList({"Mo", "Tu", "We", "Today"}));
    Texts::shared().language = "fr";
    EXPECT_EQ(ProtectionWeekChart::dayLabels(3).first(2), QStringList({"Ma", "Me"}));
}
