#include "Platform/files/Files.h"
#include "Platform/process/Program.h"
#include "Platform/testing/TestWorld.h"
#include "Platform/texts/Texts.h"
#include "TAVICore/language/LocalizationManager.h"
#include "TAVIONE/language/LanguageSelectorModel.h"
#include "TAVIONE/language/LegalLinks.h"
#include "TAVIONE/shell/AppMessages.h"

#include <gtest/gtest.h>

#include <QFile>

TEST(LanguageTest, TheSelectorMarksAndChangesTheLanguageInUse)
{
    const TestWorld world;
    LanguageSelectorModel model;
    int changes = 0;
    QObject::connect(&model, &LanguageSelectorModel::changed, [&] { ++changes; });
    settle();
    changes = 0;
    model.choose("zh");
    settle();
    EXPECT_EQ(LocalizationManager::shared().currentLanguageCode(), "zh-Hans");
    EXPECT_EQ(model.current(), "zh");
    EXPECT_EQ(changes, 1);
}

TEST(LanguageTest, OnlyLanguagesWithATableAreOffered)
{
    const QTemporaryDir tables;
    TestWorld world;
    for (const QString language : {"en", "de"})
        ASSERT_TRUE(Files::replace(tables.filePath(language + ".properties"), "settings = Settings"));
    world.provide<Texts>(std::make_shared<Texts>(tables.path()));
    QStringList offered;
    for (const auto &language : LanguageSelectorModel().languages())
        offered << language.name + "/" + language.nativeName;
    EXPECT_EQ(offered, QStringList({"English/", "German/Deutsch"}));
}

TEST(LanguageTest, LegalLinksAreTheBrandsThenTheLanguagesThenTheWebsites)
{
    QTemporaryDir tables;
    const auto write = [&](const QString &language, const QByteArray &text) {
        QFile file(tables.filePath(language + ".properties"));
        ASSERT_TRUE(file.open(QFile::WriteOnly));
        file.write(text);
    };
    write("en", "onboarding_consent_privacy_url = \n");
    write("de",
          "onboarding_consent_privacy_url = https://example.org/datenschutz\n"
          "onboarding_consent_terms_url = http://example.org/nutzung\n");
    TestWorld world;
    world.provide<Texts>(std::make_shared<Texts>(tables.path()));
    Program::shared().settings = {{"WebsiteURL", "https://service.example"}};

    // A missing text is its key, which looks like an address without a host.
    EXPECT_EQ(localizedTermsOfServiceURL(), QUrl("https://service.example/information?tab=terms-of-service"));
    EXPECT_EQ(localizedPrivacyPolicyURL(), QUrl("https://service.example/information?tab=privacy-policy"));
    Texts::shared().language = "de";
    EXPECT_EQ(localizedPrivacyPolicyURL(), QUrl("https://example.org/datenschutz"));
    EXPECT_EQ(localizedTermsOfServiceURL(), QUrl("https://service.example/information?tab=terms-of-service"));

    TestWorld ofBrand;
    Program::shared().settings = {{"PrivacyURL", "https://brand.example/privacy"}};
    EXPECT_EQ(localizedPrivacyPolicyURL(), QUrl("https://brand.example/privacy"));
}
