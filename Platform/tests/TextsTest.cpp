/*
 * Checks the lookup of texts by key and language, and the wording of numbers, dates and names. The
 * fixture writes three small language files to a temporary folder and provides a Texts that reads
 * them, which localized() and Texts::shared() then use. Assigning the language affects the next
 * direct call at once, while QML bindings follow after the loop has turned. The formatting
 * functions of the last two tests need no files.
 */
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
        // In the file the line break is written as a backslash and an n, and only the first equals
        // sign parts key from value, so "lines" reads as "a", a break and "b = c".
        write("en",
              "ok = OK\n"
              "greeting = Hello, %@!\n"
              "swapped = %2$@ of %1$@\n"
              "lines = a\\nb = c\n"
              "only_english = English\n"
              "devices[one] = %d device\n"
              "devices[other] = %d devices\n");
        write("ru",
              "ok = ОК\n"
              "devices[one] = %d устройство\n"
              "devices[few] = %d устройства\n"
              "devices[many] = %d устройств\n"
              "devices[other] = %d устройства\n");
        // Has only the "other" form, and numbers its placeholders so that two counts find their
        // places.
        write("fa",
              "greeting = %@ خوش آمدید\n"
              "ok = example.com\n"
              "devices[other] = %1$d از %2$d دستگاه\n");
        // Comes after the files are written and before a test asks for Texts::shared().
        world.provide<Texts>(std::make_shared<Texts>(folder.path()));
    }
    void write(const QString &language, const char *lines)
    {
        QFile file(folder.filePath(language + ".properties"));
        // ASSERT_TRUE returns from its function, which must be void, so it cannot stand in the
        // constructor itself.
        ASSERT_TRUE(file.open(QIODevice::WriteOnly));
        file.write(lines);
    }

    // Declared before the world, so it is destroyed after it and the files outlast the Texts that
    // reads them.
    QTemporaryDir folder;
    TestWorld world;
};

} // namespace

TEST_F(TextsTest, FollowTheLanguageAndFallBackToEnglishThenToTheKey)
{
    auto &texts = Texts::shared();
    // An argument that looks like a placeholder is put in as it is and not expanded again.
    EXPECT_EQ(localized("greeting", "%1 %@"), "Hello, %1 %@!");
    EXPECT_EQ(localized("swapped", "Bern", 7), "7 of Bern");
    EXPECT_EQ(localized("lines"), "a\nb = c");
    EXPECT_EQ(localizedCount("devices", 1), "1 device");
    EXPECT_EQ(localizedCount("devices", 1200), "1,200 devices");

    texts.language = "ru";
    EXPECT_EQ(localized("ok"), "ОК");
    EXPECT_EQ(localized("only_english"), "English");
    EXPECT_EQ(localized("no_such_text"), "no_such_text");
    // Russian chooses by the last digits: 21 takes "one", 3 takes "few", but 11 takes "many".
    EXPECT_EQ(localizedCount("devices", 21), "21 устройство");
    EXPECT_EQ(localizedCount("devices", 3), "3 устройства");
    EXPECT_EQ(localizedCount("devices", 11), "11 устройств");
}

TEST_F(TextsTest, ASentenceRunsFromTheRightAndAnAddressInItFromTheLeft)
{
    Texts::shared().language = "fa";
    const auto greeting = localized("greeting", "a1@example.org");
    EXPECT_TRUE(greeting.isRightToLeft());
    // The isolating marks U+2068 and U+2069 keep the address in its own order inside the sentence.
    EXPECT_TRUE(greeting.contains("\u2068a1@example.org\u2069"));
    EXPECT_EQ(localized("ok"), "example.com");
    // Digits have no strong direction, so U+200F in front sets it for the whole text.
    EXPECT_EQ(localizedCount("devices", 3, 5), "\u200f۳ از ۵ دستگاه");
}

TEST_F(TextsTest, MarkupFollowsTheLanguage)
{
    QQmlEngine engine;
    // Must come before the component is created, since its bindings call these functions.
    Texts::offerTo(engine);
    QQmlComponent component(&engine);
    component.setData("import QtQml\n"
                      "QtObject { property string ok: localized('ok')\n"
                      "           property string greeting: localized('greeting', 'Ann')\n"
                      "           property string count: localizedCount('devices', 2) }",
                      {});
    const std::unique_ptr<QObject> object(component.create());
    ASSERT_TRUE(object) << qPrintable(component.errorString());
    EXPECT_EQ(object->property("ok"), "OK");
    EXPECT_EQ(object->property("greeting"), "Hello, Ann!");
    Texts::shared().language = "ru";
    // The bindings are evaluated again in a later turn, not within the assignment.
    settle();
    EXPECT_EQ(object->property("ok"), "ОК");
    EXPECT_EQ(object->property("count"), "2 устройства");
}

TEST_F(TextsTest, FormatsPrintWhatTheyAreGiven)
{
    const auto log = std::make_exception_ptr(std::runtime_error("broken"));
    EXPECT_EQ(formatted(u"%s took %lds, %d%%, %s", "É", 3, 50, log), "É took 3s, 50%, broken");
    // -7 already fills its two places, so no zero is added. 2.25 rounds up to 2.3, where the usual
    // printf gives 2.2.
    EXPECT_EQ(formatted(u"%02d:%02d %.1f [%5d] [%-4s]", 5, -7, 2.25, 42, "a"), "05:-7 2.3 [   42] [a   ]");
    // %d takes text as well, a number beyond 32 bits stays whole, and a placeholder without an
    // argument remains.
    EXPECT_EQ(formatted(u"%d %s %@", "text", 4'200'000'000), "text 4200000000 %@");
    EXPECT_EQ(formatted(u"100% sure, %{x}", 1), "100% sure, %{x}");
}

TEST_F(TextsTest, WordNumbersDatesAndNamesInTheirLanguage)
{
    qputenv("TZ", "UTC");
    const double moment = 1'709'596'800; // 5 March 2024
    EXPECT_EQ(numberText(1'234'567, "es"), "1.234.567");
    EXPECT_EQ(numberText(1234.56, 1), "1,234.6");
    EXPECT_EQ(dateText(moment, "yyyy-MM-dd HH:mm"), "2024-03-05 00:00");
    EXPECT_EQ(dateTextFromTemplate(moment, "dMMM"), "Mar 5");
    EXPECT_EQ(dateTextFromTemplate(moment, "dMMM", "de"), "5. März");
    // 301 seconds are cut to 5 whole minutes, and 7300 below to 2 hours.
    EXPECT_EQ(relativeTimeText(moment - 301, moment), "5 min. ago");
    EXPECT_EQ(relativeTimeText(moment + 7300, moment), "in 2 hr.");
    EXPECT_EQ(relativeTimeText(moment - 0.4, moment), "now");
    EXPECT_EQ(relativeTimeText(moment - 301, moment, "en", UnitNames::Full), "5 minutes ago");
    EXPECT_EQ(dayAndTimeText(moment, moment + 86400, "de"), "gestern, 00:00");
    // Second 0 is midnight UTC on 1 January 1970; Lima is five hours behind, so it is still
    // December there.
    EXPECT_EQ(dateTextFromTemplate(0, "dMMM", "en", "America/Lima"), "Dec 31");
    // The zone is changed while the process runs, and the next call must already use it: nine
    // hours ahead gives 09:00.
    qputenv("TZ", "Asia/Tokyo");
    EXPECT_EQ(dateText(moment, "yyyy-MM-dd HH:mm"), "2024-03-05 09:00") << "the person has travelled";
    qputenv("TZ", "UTC");
    for (const auto *language : {"en_US", "en_US.UTF-8", "C"})
        EXPECT_EQ(dateTextFromTemplate(moment, "dMMM", language), "Mar 5");
    EXPECT_EQ(numberText(1530, "ar"), "١٬٥٣٠");
    EXPECT_EQ(dateText(moment, "d", "ar"), "٥");
    EXPECT_EQ(regionName("de", "zh-Hans"), "德国");
    EXPECT_EQ(regionName("XQ"), QString());
    EXPECT_EQ(listText({"a", "b", "c"}), "a, b, and c");
}
