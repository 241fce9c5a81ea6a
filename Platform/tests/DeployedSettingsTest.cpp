#include "Platform/files/Files.h"
#include "Platform/process/Program.h"
#include "Platform/testing/RecordedLog.h"

#include <gtest/gtest.h>

TEST(DeployedSettingsTest, AFileThatCannotBeUsedIsLoggedWithItsPathAndNoneOfItsSecrets)
{
    const QTemporaryDir folder;
    const auto path = folder.filePath("settings.json");
    qputenv("BRAND_SETTINGS", QFile::encodeName(path));
    const std::pair<const char *, const char *> cases[] = {{nullptr, "No such file"},
                                                           {R"({"Key": "hunter2",})", "at byte"},
                                                           {R"(["hunter2"])", "no JSON object"},
                                                           {R"({"Key": "hunter2"})", nullptr}};
    for (const auto &[content, reason] : cases) {
        if (content)
            Files::replace(path, content);
        const RecordedLog log;
        EXPECT_EQ(Program().settings.contains("Key"), !reason);
        EXPECT_EQ(log.lines().size(), reason ? 1 : 0);
        EXPECT_EQ(log.lines().filter(path).filter(reason), log.lines());
        EXPECT_TRUE(log.lines().filter("hunter2").isEmpty());
    }
    qunsetenv("BRAND_SETTINGS");
}
