#include "Platform/texts/Texts.h"

#include <gtest/gtest.h>

namespace {

const QDir sources(QFileInfo(__FILE__).dir().filePath("../.."));

QByteArray contentOf(const QString &path)
{
    QFile file(path);
    EXPECT_TRUE(file.open(QIODevice::ReadOnly)) << qPrintable(path);
    return file.readAll();
}

/// The arguments that a text prints, "1@ 2d", however the language orders them.
QString argumentsOf(const QString &text)
{
    static const QRegularExpression place("%(?:(\\d)\\$)?[-0]*\\d*(?:\\.\\d+)?l*([@sdf])");
    QStringList arguments;
    for (auto matches = place.globalMatch(QString(text).remove("%%")); matches.hasNext();) {
        const auto match = matches.next();
        const QString position = match.captured(1);
        arguments << (position.isEmpty() ? QString::number(arguments.size() + 1) : position) + match.captured(2);
    }
    arguments.sort();
    return arguments.join(' ');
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
        QDirIterator files(sources.filePath(module), {"*.cpp", "*.h", "*.qml"}, QDir::Files,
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

TEST(TextsTest, TablesHaveEachTextOnceAndTheSameArgumentsAsEnglish)
{
    const QDir folder(sources.filePath("Texts"));
    const auto english = Texts::read(contentOf(folder.filePath("en.properties")));
    for (const auto &name : folder.entryList({"*.properties"})) {
        const auto content = contentOf(folder.filePath(name));
        QSet<QByteArray> seen;
        for (const auto &line : content.split('\n')) {
            const auto key = line.left(line.indexOf('=')).trimmed();
            EXPECT_FALSE(seen.contains(key) && !key.isEmpty())
                << qPrintable(name) << " has " << key.constData() << " twice";
            seen << key;
        }
        const auto table = Texts::read(content);
        for (auto text = table.begin(); text != table.end(); ++text) {
            if (!text.key().contains(u'['))
                EXPECT_EQ(argumentsOf(*text), argumentsOf(english.value(text.key())))
                    << qPrintable(name) << ": " << qPrintable(text.key());
        }
    }
}
