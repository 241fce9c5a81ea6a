#include "Platform/defaults/Defaults.h"
#include "Platform/process/Program.h"
#include "Platform/testing/TestWorld.h"
#include "Platform/texts/Texts.h"
#include "Platform/values/Messages.h"
#include "TAVICore/language/AppLanguage.h"
#include "TAVICore/language/Formatting.h"
#include "TAVICore/language/LocalizationManager.h"

#include <gtest/gtest.h>

TEST(LanguageTest, IsTheSystemsUntilOneIsChosen)
{
    const struct {
        QStringList preferred;
        QString selected;
        QString interface;
        QString service;
    } cases[] = {
        {{"ja-JP", "pt-BR"}, "", "pt", "ja"},    {{"ZH-TW"}, "", "zh-Hans", "zh-Hans"}, {{"ja"}, "", "en", "ja"},
        {{"de-DE"}, "zh", "zh-Hans", "zh-Hans"}, {{"de-DE"}, "fa", "fa", "fa"},
    };
    for (const auto &[preferred, selected, interface, service] : cases) {
        TestWorld world;
        Program::shared().preferredLanguages = preferred;
        if (!selected.isEmpty())
            Defaults::standard().set("selectedLanguage", selected);
        const auto &manager = LocalizationManager::shared();
        EXPECT_EQ(manager.currentLanguageCode(), interface);
        EXPECT_EQ(manager.apiLanguageCode(), service);
        EXPECT_EQ(Texts::shared().language.get(), interface);
    }
}

TEST(LanguageTest, AChoiceIsKeptAndToldOnce)
{
    TestWorld world;
    auto &manager = LocalizationManager::shared();
    int told = 0;
    const auto place = observe<LanguageDidChange>([&] { ++told; });
    for (const auto &language : {"de", "de", "it"})
        manager.setLanguage(language);
    settle();
    EXPECT_EQ(told, 2);
    EXPECT_EQ(manager.languageVersion, 3);
    EXPECT_EQ(Texts::shared().language.get(), "it");
    EXPECT_EQ(LocalizationManager().currentLanguageCode(), "it");
}

TEST(LanguageTest, EnglishThatNobodyChoseGivesWayOnce)
{
    TestWorld world;
    Program::shared().preferredLanguages = {"de-DE"};
    auto &defaults = Defaults::standard();
    defaults.set("selectedLanguage", "en");
    EXPECT_EQ(LocalizationManager().currentLanguageCode(), "de");
    LocalizationManager().setLanguage("en");
    EXPECT_EQ(LocalizationManager().currentLanguageCode(), "en");
}

TEST(LanguageTest, ThePickersListIsSortedByEnglishName)
{
    EXPECT_EQ(AppLanguage::all().size(), 13);
    EXPECT_TRUE(std::ranges::is_sorted(AppLanguage::all(), {}, &AppLanguage::displayName));
    EXPECT_EQ(AppLanguage::find("hy")->country, "AM");
    EXPECT_EQ(AppLanguage::find("zh-Hans"), nullptr);
}

TEST(LanguageTest, ShortTexts)
{
    const TestWorld world;
    EXPECT_EQ(formatDuration(309.9), "05:09");
    EXPECT_EQ(formatDuration(100 * 3600 + 65), "100:01:05");
    EXPECT_EQ(formatShortDuration(59.9), "59s");
    EXPECT_EQ(formatShortDuration(3599), "59m");
    EXPECT_EQ(formatShortDuration(11100), "3h 5m");
    EXPECT_TRUE(isValidEmail("ann+b@mail.example.org"));
    for (const auto &text : {"ann@example", "ann@example.org\n", "a b@example.org", "@example.org"})
        EXPECT_FALSE(isValidEmail(text)) << text;
}
