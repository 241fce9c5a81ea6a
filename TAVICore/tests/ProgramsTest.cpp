#include "Platform/defaults/Defaults.h"
#include "Platform/testing/OtherProcess.h"
#include "Platform/world/World.h"
#include "TAVICore/brand/AppGroup.h"
#include "TAVICore/language/LocalizationManager.h"
#include "TAVICore/policy/ClientPolicy.h"
#include "TAVICore/testing/TakenEvents.h"

#include <gtest/gtest.h>

#include <QJsonObject>

TEST(ProgramsTest, ShareThePolicyItsBudgetsAndTheLanguage)
{
    const QTemporaryDir home;
    qputenv("XDG_CONFIG_HOME", home.path().toUtf8());
    const auto run = [](const QString &language, const QString &knob) {
        const World world;
        for (int i = 0; i < 20; ++i) {
            ClientPolicy::absorb({{knob, 100 + i}});
            LocalizationManager::shared().setLanguage(language);
            queueClientEvent({.key = language});
            if (ClientPolicy::takeServerReconnect({}))
                AppGroup::defaults().update<int>("moves", [](auto moves) { return moves.value_or(0) + 1; });
        }
    };
    OtherProcess one([&] { run("de", "locationsStaleSec"); });
    OtherProcess other([&] { run("it", "assignmentPollSec"); });
    one.join();
    other.join();

    const World world;
    EXPECT_EQ(AppGroup::defaults().get("moves", 0), 6);
    EXPECT_EQ(takenEvents().size(), 40);
    EXPECT_EQ(ClientPolicy::value("locationsStaleSec"), 119);
    EXPECT_EQ(ClientPolicy::value("assignmentPollSec"), 119);
    const QString language = LocalizationManager::shared().currentLanguageCode();
    EXPECT_TRUE(language == "de" || language == "it") << qPrintable(language);
}
