#include "Platform/texts/Texts.h"
#include "TAVICore/language/AppLanguage.h"

#include <gtest/gtest.h>

#include <unicode/plurrule.h>

namespace {

const QDir sources(QFileInfo(__FILE__).dir().filePath("../.."));

QByteArray contentOf(const QString &path)
{
    QFile file(path);
    EXPECT_TRUE(file.open(QIODevice::ReadOnly)) << qPrintable(path);
    return file.readAll();
}

/// The arguments that a text prints, "1@ 2d", however the language orders them.
QStringList argumentsOf(const QString &text)
{
    static const QRegularExpression place("%(?:(\\d)\\$)?[-0]*\\d*(?:\\.\\d+)?l*([@sdf])");
    QStringList arguments;
    for (auto matches = place.globalMatch(QString(text).remove("%%")); matches.hasNext();) {
        const auto match = matches.next();
        const QString position = match.captured(1);
        arguments << (position.isEmpty() ? QString::number(arguments.size() + 1) : position) + match.captured(2);
    }
    arguments.sort();
    return arguments;
}

/// The plural forms of a language, each with whether it stands for nothing but 0, for 1 or for 2.
QMap<QString, bool> pluralFormsOf(const QString &language)
{
    UErrorCode status = U_ZERO_ERROR;
    const std::unique_ptr<icu::PluralRules> rules(icu::PluralRules::forLocale(qPrintable(language), status));
    const std::unique_ptr<icu::StringEnumeration> names(rules->getKeywords(status));
    QMap<QString, bool> forms;
    while (const char *name = names->next(nullptr, status)) {
        QList<int> counts;
        for (int count = 0; count < 200; ++count) {
            if (rules->select(count) == name)
                counts << count;
        }
        forms[name] = counts.size() == 1 && counts.first() <= 2;
    }
    return forms;
}

/// What is wrong with a table, a line for each key.
QStringList faultsOf(const QString &language, const QByteArray &content, const Texts::Table &english)
{
    if (!AppLanguage::find(language))
        return {"is named after none of the languages"};
    QStringList faults;
    QSet<QString> seen;
    for (const auto &line : QString::fromUtf8(content).split('\n', Qt::SkipEmptyParts)) {
        const auto key = line.section('=', 0, 0).trimmed();
        if (!line.startsWith('#') && (!line.contains('=') || seen.contains(key)))
            faults << key + " has no \"=\", or stands twice";
        seen << key;
    }

    auto unchecked = Texts::read(content);
    const auto check = [&](const QString &key, const QString &model, bool mayOmitCount) {
        const bool isThere = unchecked.contains(key);
        const auto text = unchecked.take(key);
        const auto wanted = argumentsOf(model);
        if (!isThere)
            faults << key + " is missing";
        else if (text.isEmpty() != key.endsWith("_url"))
            faults << key + (text.isEmpty() ? " is empty" : " must stay empty");
        else if (argumentsOf(text) != wanted && !(mayOmitCount && argumentsOf(text) == wanted.mid(1)))
            faults << key + " needs the arguments " + wanted.join(' ');
    };
    const auto forms = pluralFormsOf(language);
    for (const auto &[key, text] : english.asKeyValueRange()) {
        if (!key.contains('[')) {
            check(key, text, false);
        } else if (key.endsWith("[other]")) {
            for (const auto &[form, isOneNumber] : forms.asKeyValueRange())
                check(key.section('[', 0, 0) + '[' + form + ']', text, isOneNumber);
        }
    }
    for (const auto &key : unchecked.keys()) {
        if (language != "ru" || !key.startsWith("country_gen_"))
            faults << key + " is no key of English, or no form of this language";
    }
    faults.sort();
    return faults;
}

} // namespace

TEST(TextsTest, EnglishHasEveryTextThatTheCodeUses)
{
    static const QRegularExpression use(
        "\\b(?:localized|localizedCount|textKey)\\(\\s*(?:QStringLiteral\\(\\s*)?[\"']([^\"']+)[\"']");
    const auto english = Texts::read(contentOf(sources.filePath("Texts/en.properties")));
    for (const auto &module : sources.entryList(QDir::Dirs | QDir::NoDotAndDotDot)) {
        if (module == "build" || module == "Platform")
            continue;
        QDirIterator files(sources.filePath(module), {"*.cpp", "*.h", "*.qml", "*.desktop"}, QDir::Files,
                           QDirIterator::Subdirectories);
        while (files.hasNext()) {
            const QString file = files.next();
            for (auto uses = use.globalMatch(QString::fromUtf8(contentOf(file))); uses.hasNext();) {
                const QString key = uses.next().captured(1);
                EXPECT_TRUE(english.contains(key) || english.contains(key + "[other]"))
                    << qPrintable(file) << " uses the text \"" << qPrintable(key)
                    << "\", which Texts/en.properties lacks";
            }
        }
    }
}

TEST(TextsTest, EveryTableHasWhatEnglishHas)
{
    const QDir folder(sources.filePath("Texts"));
    const auto english = Texts::read(contentOf(folder.filePath("en.properties")));
    for (const auto &file : folder.entryInfoList({"*.properties"})) {
        const auto faults = faultsOf(file.baseName(), contentOf(file.filePath()), english);
        EXPECT_TRUE(faults.isEmpty()) << qPrintable(file.fileName() + ": "
                                                    + faults.join('\n' + file.fileName() + ": "));
    }
}

TEST(TextsTest, TheCheckOfATableFindsItsFaults)
{
    const auto english = Texts::read("a = %@ of %d\nn[one] = %d site\nn[other] = %d sites\nhelp_url =");
    const QByteArray start = "a = %2$d %1$@\nhelp_url =\n";
    const std::tuple<const char *, QByteArray, const char *> cases[] = {
        {"de", start + "n[one] = eine\nn[other] = %d\n# a remark", ""},
        {"ru", start + "n[one] = одна\nn[few] = %d\nn[other] = %d\ncountry_gen_Китай = Китая", "n[many] n[one]"},
        {"zh", start + "n[one] = %d\nn[other] = %d\ncountry_gen_China = x\nb = x", "b country_gen_China n[one]"},
        {"zh", "a = %d %@\nhelp_url = https://a.example\nn[other] = %d\nn[other] = %d", "a help_url n[other]"},
        {"zh", "a =\nhelp_url =\nn[other] = %d\nbroken", "a broken"},
    };
    for (const auto &[language, content, keys] : cases) {
        QStringList faulty;
        for (const auto &fault : faultsOf(language, content, english))
            faulty << fault.section(' ', 0, 0);
        EXPECT_EQ(faulty.join(' '), keys) << content.constData();
    }
}
