#include "Platform/texts/Texts.h"
#include "Platform/testing/TestWorld.h"
#include "Platform/texts/Wording.h"

#include <gtest/gtest.h>

#include <QQmlComponent>
#include <QQmlEngine>

namespace {

class TextsTest : public testing::Test {
protected:
    TextsTest()
    {
        write(QStringLiteral("en"),
              "ok = OK\n"
              "greeting = Hello, %@!\n"
              "swapped = %2$@ of %1$@\n"
              "lines = a\\nb = c\n"
              "only_english = English\n"
              "devices[one] = %d device\n"
              "devices[other] = %d devices\n");
        write(QStringLiteral("ru"),
              "ok = ОК\n"
              "devices[one] = %d устройство\n"
              "devices[few] = %d устройства\n"
              "devices[many] = %d устройств\n"
              "devices[other] = %d устройства\n");
        world.provide<Texts>(std::make_shared<Texts>(folder.path()));
    }
    void write(const QString &language, const char *lines)
    {
        QFile file(folder.filePath(language + QStringLiteral(".properties")));
        ASSERT_TRUE(file.open(QIODevice::WriteOnly));
        file.write(lines);
    }

    QTemporaryDir folder;
    TestWorld world;
};

} // namespace

TEST_F(TextsTest, FollowTheLanguageAndFallBackToEnglishThenToTheKey)
{
    auto &texts = Texts::shared();
    EXPECT_EQ(localized("greeting", QStringLiteral("%1 %@")), QStringLiteral("Hello, %1 %@!"));
    EXPECT_EQ(localized("swapped", "Bern", 7), QStringLiteral("7 of Bern"));
    EXPECT_EQ(localized("lines"), QStringLiteral("a\nb = c"));
    EXPECT_EQ(localizedCount("devices", 1), QStringLiteral("1 device"));
    EXPECT_EQ(localizedCount("devices", 1200), QStringLiteral("1,200 devices"));

    texts.language = QStringLiteral("ru");
    EXPECT_EQ(localized("ok"), QStringLiteral("ОК"));
    EXPECT_EQ(localized("only_english"), QStringLiteral("English"));
    EXPECT_EQ(localized("no_such_text"), QStringLiteral("no_such_text"));
    EXPECT_EQ(localizedCount("devices", 21), QStringLiteral("21 устройство"));
    EXPECT_EQ(localizedCount("devices", 3), QStringLiteral("3 устройства"));
    EXPECT_EQ(localizedCount("devices", 11), QStringLiteral("11 устройств"));
}

TEST_F(TextsTest, MarkupFollowsTheLanguage)
{
    QQmlEngine engine;
    Texts::offerTo(engine);
    QQmlComponent component(&engine);
    component.setData("import QtQml\n"
                      "QtObject { property string ok: localized('ok')\n"
                      "           property string greeting: localized('greeting', 'Ann')\n"
                      "           property string count: localizedCount('devices', 2) }",
                      {});
    const std::unique_ptr<QObject> object(component.create());
    ASSERT_TRUE(object) << qPrintable(component.errorString());
    EXPECT_EQ(object->property("ok"), QStringLiteral("OK"));
    EXPECT_EQ(object->property("greeting"), QStringLiteral("Hello, Ann!"));
    Texts::shared().language = QStringLiteral("ru");
    settle();
    EXPECT_EQ(object->property("ok"), QStringLiteral("ОК"));
    EXPECT_EQ(object->property("count"), QStringLiteral("2 устройства"));
}

TEST_F(TextsTest, FormatsPrintWhatTheyAreGiven)
{
    const auto log = std::make_exception_ptr(std::runtime_error("broken"));
    EXPECT_EQ(formatted(u"%s took %lds, %d%%, %s", "É", 3, 50, log), QStringLiteral("É took 3s, 50%, broken"));
    EXPECT_EQ(formatted(u"%02d:%02d %.1f [%5d] [%-4s]", 5, -7, 2.25, 42, "a"),
              QStringLiteral("05:-7 2.3 [   42] [a   ]"));
    EXPECT_EQ(formatted(u"%d %s %@", "text", 4'200'000'000), QStringLiteral("text 4200000000 %@"));
    EXPECT_EQ(formatted(u"100% sure, %{x}", 1), QStringLiteral("100% sure, %{x}"));
}

TEST_F(TextsTest, WordNumbersDatesAndNamesInTheirLanguage)
{
    qputenv("TZ", "UTC");
    const double moment = 1'709'596'800; // 5 March 2024
    EXPECT_EQ(numberText(1'234'567, QStringLiteral("es")), QStringLiteral("1.234.567"));
    EXPECT_EQ(numberText(1234.56, 1), QStringLiteral("1,234.6"));
    EXPECT_EQ(dateText(moment, QStringLiteral("yyyy-MM-dd HH:mm")), QStringLiteral("2024-03-05 00:00"));
    EXPECT_EQ(dateTextFromTemplate(moment, QStringLiteral("dMMM")), QStringLiteral("Mar 5"));
    EXPECT_EQ(dateTextFromTemplate(moment, QStringLiteral("dMMM"), QStringLiteral("de")), QStringLiteral("5. März"));
    EXPECT_EQ(relativeTimeText(moment - 301, moment), QStringLiteral("5 min. ago"));
    EXPECT_EQ(relativeTimeText(moment + 7300, moment), QStringLiteral("in 2 hr."));
    EXPECT_EQ(relativeTimeText(moment - 0.4, moment), QStringLiteral("now"));
    EXPECT_EQ(regionName(QStringLiteral("de"), QStringLiteral("zh-Hans")), QStringLiteral("德国"));
    EXPECT_EQ(regionName(QStringLiteral("XQ")), QString());
    EXPECT_EQ(listText({QStringLiteral("a"), QStringLiteral("b"), QStringLiteral("c")}), QStringLiteral("a, b, and c"));
}
