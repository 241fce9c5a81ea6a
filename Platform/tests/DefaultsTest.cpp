#include "Platform/defaults/Defaults.h"

#include "Platform/testing/TestWorld.h"

#include <gtest/gtest.h>

TEST(DefaultsTest, ReadsOnlyWhatHasTheRightType)
{
    TestWorld world;
    auto &defaults = Defaults::standard();
    defaults.set("flag", true);
    defaults.set("count", 3);
    defaults.set("half", 0.5);
    defaults.set("whole", 4.0);
    defaults.set("large", qint64(1) << 40);
    defaults.set("text", "3");
    defaults.set("names", QStringList({"a", "b"}));
    defaults.set("mixed", QVariantList({"a", 1}));

    EXPECT_EQ(defaults.get<bool>("flag"), true);
    EXPECT_EQ(defaults.get<int>("flag"), std::nullopt);
    EXPECT_EQ(defaults.get<double>("flag"), std::nullopt);
    EXPECT_EQ(defaults.get<bool>("count"), std::nullopt);
    EXPECT_EQ(defaults.get<double>("count"), 3.0);
    EXPECT_EQ(defaults.get<int>("half"), std::nullopt);
    EXPECT_EQ(defaults.get<int>("whole"), 4);
    EXPECT_EQ(defaults.get<int>("large"), std::nullopt);
    EXPECT_EQ(defaults.get<qint64>("large"), qint64(1) << 40);
    EXPECT_EQ(defaults.get<int>("text"), std::nullopt);
    EXPECT_EQ(defaults.get<QByteArray>("text"), std::nullopt);
    EXPECT_EQ(defaults.get<QStringList>("names"), QStringList({"a", "b"}));
    EXPECT_EQ(defaults.get<QStringList>("mixed"), std::nullopt);
    EXPECT_EQ(defaults.get("missing", 7), 7);
    EXPECT_FALSE(Defaults::suite("other").has("flag"));
}
