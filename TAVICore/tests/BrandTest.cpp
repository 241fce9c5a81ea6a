/*
 * Follows a brand's settings from their source to their effect. BrandConfig is built from a
 * settings object directly, or through current() from the settings of Program::shared(), and
 * BrandInfo, the texts and the service account checks then answer from them. Tests that change
 * Program::shared() create a TestWorld first, while the last one builds a Program of its own from
 * a settings file named in the environment.
 */
#include "Platform/files/Files.h"
#include "Platform/http/Request.h"
#include "Platform/process/Program.h"
#include "Platform/testing/RecordedLog.h"
#include "Platform/testing/TestWorld.h"
#include "Platform/texts/Texts.h"
#include "TAVICore/brand/BrandInfo.h"
#include "TAVICore/brand/BrandNames.h"
#include "TAVICore/brand/ServiceAccount.h"
#include "TAVICore/language/AppLanguage.h"

#include <gtest/gtest.h>

#include <QJsonArray>
#include <QJsonObject>

TEST(BrandTest, UnusableSettingsLeaveTheDefaults)
{
    // Made before the brand, so that what is logged while the settings are read is counted below.
    const RecordedLog log;
    // The values fail in different ways: empty text, an unfilled build variable, a number for
    // text, http instead of https, an address without a scheme, a wrong capital in the mode and a
    // URL without a host.
    const BrandConfig brand({{"Code", ""},
                             {"AppGroup", "$(APP_GROUP)"},
                             {"TeamID", 7},
                             {"APIBaseURL", "http://api.example.org/api/mobile"},
                             {"APIOrigin", "api.example.org"},
                             {"AuthMode", "PartnerToken"},
                             {"QR", ""},
                             {"TermsURL", "http://example.org/terms"},
                             {"PrivacyURL", "https:///privacy"}});
    const BrandConfig defaults({});
    EXPECT_EQ(brand.code, "tavi");
    EXPECT_EQ(brand.appGroup, "group.com.tavione.vpn");
    EXPECT_EQ(brand.teamID, defaults.teamID);
    EXPECT_EQ(brand.apiBaseURL, BrandConfig::defaultAPIBaseURL);
    EXPECT_EQ(brand.authMode, BrandAuthMode::tavi);
    EXPECT_TRUE(brand.qrEnabled);
    EXPECT_TRUE(brand.apiOrigin.isEmpty());
    EXPECT_TRUE(brand.termsURL.isEmpty());
    EXPECT_TRUE(brand.privacyURL.isEmpty());
    // A rejected address must be logged once under its key. filter() keeps the lines containing
    // the key, so a message that also named another of these keys would upset the count.
    for (const auto *key : {"APIBaseURL", "APIOrigin", "TermsURL", "PrivacyURL"})
        EXPECT_EQ(log.lines().filter(key).size(), 1) << key;
}

TEST(BrandTest, SettingsMakeAnotherBrand)
{
    TestWorld world;
    Program::shared().settings = {{"Code", "acme"},
                                  {"VPNProfileName", "Acme"},
                                  {"APIBaseURL", "https://api.acme.example:8443/api/mobile"},
                                  {"APIFallbackHosts", " A.example ,, b.example"},
                                  {"AppBundleID", "com.acme.vpn"},
                                  {"AuthMode", "partnerToken"},
                                  {"QR", "Yes"},
                                  {"AIChat", false},
                                  {"Telemetry", "off"},
                                  {"SupportURL", "https://acme.example/help"}};
    const auto &brand = BrandConfig::current();
    // Switches accept text as well as JSON booleans: "Yes" turns one on, while false and "off"
    // turn one off.
    EXPECT_TRUE(brand.qrEnabled);
    EXPECT_FALSE(brand.aiChatEnabled);
    EXPECT_FALSE(brand.telemetryEnabled);
    EXPECT_EQ(brand.supportURL.toString(), "https://acme.example/help");
    // The profile name matches with its exact capitals, so the lower-case "acme" fails although it
    // is the brand's code. The TAVI label still counts under another brand.
    EXPECT_TRUE(BrandConfig::isOwnServerLabel("Acme"));
    EXPECT_TRUE(BrandConfig::isOwnServerLabel("TAVI VPN location"));
    EXPECT_FALSE(BrandConfig::isOwnServerLabel("acme"));

    // No APIOrigin is set, so the origin comes from APIBaseURL: scheme and host stay, while port
    // 8443 and the path go.
    EXPECT_EQ(BrandInfo::apiOrigin(), "https://api.acme.example");
    // The text is split at commas, then trimmed and put in lower case, and the empty piece between
    // the two commas is dropped.
    EXPECT_EQ(BrandInfo::apiFallbackHosts(), QStringList({"a.example", "b.example"}));
    EXPECT_TRUE(BrandInfo::isPartnerAuth());
    Request request;
    BrandInfo::stampAppBundle(request);
    EXPECT_EQ(request.headers.value("X-App-Bundle"), "com.acme.vpn");
}

TEST(BrandTest, ABrandOfItsOwnNameNeverCallsItselfByAnother)
{
    TestWorld world;
    Program::shared().name = "Acme";
    EXPECT_EQ(brandTitle(), "Acme");
    EXPECT_EQ(localized("onboarding_welcome_title"), "Welcome to Acme");
    // The English file supplies the keys, which are then looked up in each language. The shared
    // language has to be switched before the lookups, because localized() isn't given one.
    const auto english = Texts::read(Files::read(":/texts/en.properties").value());
    for (const auto &language : AppLanguage::all()) {
        Texts::shared().language = language.code;
        // One key is exempt and may keep TAVI in its text.
        for (const auto &key : english.keys())
            EXPECT_TRUE(key == "merge_code_placeholder" || !localized(key).contains("TAVI"))
                << qPrintable(language.code + ": " + key);
    }
}

TEST(BrandTest, OnlyADeploymentKnowsTheServiceAccount)
{
    TestWorld world;
    // Without configured markers no configuration belongs to the service account.
    EXPECT_FALSE(isServiceAccountConfig("tt://svc-1:x@host"));
    EXPECT_FALSE(isServiceAccountConfig(""));
    // The empty marker must be ignored: every text contains the empty string, so it would
    // otherwise match ann as well.
    Program::shared().settings["ServiceAccountMarkers"] = QJsonArray{"svc", "", "user-7"};
    EXPECT_TRUE(isServiceAccountConfig("tt://svc-2:x@host"));
    EXPECT_FALSE(isServiceAccountConfig("tt://ann:x@host"));
    // The marker "svc" covers both svc and svc-2, yet their tags differ, so the marker alone
    // doesn't decide the tag.
    for (const auto &[user, tag] : {std::pair("svc", "k1"), {"svc-2", "k2"}, {"user-7", "k3"}})
        EXPECT_EQ(ServiceAccount::generationTag(QString("tt://%1:x@host").arg(user)), tag);
    EXPECT_FALSE(ServiceAccount::generationTag("tt://ann:x@host"));
}

TEST(BrandTest, ADeploymentLaysItsSettingsOverTheBrands)
{
    QTemporaryFile file;
    ASSERT_TRUE(file.open());
    file.write(R"({"ServiceAccount": "svc-1:x", "Code": "acme"})");
    // Pushes the buffered text to disk; without it the Program could read an empty file. The file
    // object also has to outlive that read, since it removes its file when destroyed.
    file.flush();
    // Set before the constructor reads it and removed right after, so that no later Program in
    // this process picks up the file.
    qputenv("BRAND_SETTINGS", file.fileName().toUtf8());
    const Program program;
    qunsetenv("BRAND_SETTINGS");
    EXPECT_EQ(program.settings["Code"], "acme");
    // The file says nothing about the identifier, so the default stays.
    EXPECT_EQ(program.identifier, "com.tavione.vpn");
    EXPECT_EQ(program.version, "1.0.0");
    EXPECT_EQ(program.osVersion.count('.'), 2);
    EXPECT_FALSE(program.preferredLanguages.isEmpty());
}
