// Checks of the sources: what a picture of one screen wouldn't show.

#include <gtest/gtest.h>

namespace {

/// Calls `check` with every file of the markup, and with those in C++ that build screens.
void eachSource(const std::function<void(const QString &file, const QString &content)> &check)
{
    const QDir sources(QFileInfo(__FILE__).dir().filePath("../.."));
    for (const auto module : {"TAVIUIKit", "TAVIONE", "StatusWidget"}) {
        QDirIterator files(sources.filePath(module), {"*.qml", "*.cpp", "*.h"}, QDir::Files,
                           QDirIterator::Subdirectories);
        while (files.hasNext()) {
            QFile file(files.next());
            if (!file.fileName().contains("/tests/") && file.open(QFile::ReadOnly))
                check(file.fileName(), QString::fromUtf8(file.readAll()));
        }
    }
}

} // namespace

TEST(MarkupTest, EverySymbolUsedIsInTheTable)
{
    const auto names = QDir(":/symbols").entryList();
    QSet<QString> families;
    for (const auto &name : names)
        if (name.contains('.'))
            families << name.section('.', 0, 0);

    // Named as such, or of a family that has others in the table.
    static const QRegularExpression use(
        R"re(\b(?:Symbol \{[^"}]*name|symbol) ?[:=] ?"([^"]+)"|"([a-z]+)((?:\.[a-z0-9]+)+)")re");
    eachSource([&](const QString &file, const QString &content) {
        for (auto uses = use.globalMatch(content); uses.hasNext();) {
            const auto found = uses.next();
            if (!found.captured(2).isEmpty() && !families.contains(found.captured(2)))
                continue;
            const QString name = found.captured(1) + found.captured(2) + found.captured(3);
            EXPECT_TRUE(names.contains(name))
                << qPrintable(file) << " uses the symbol \"" << qPrintable(name) << "\", which text/symbols.txt lacks";
        }
    });
}

TEST(MarkupTest, TextsAreLabels)
{
    // A bare Text reads markup in what it shows, and loads the pictures that are named there.
    static const QRegularExpression bare(R"(\bText \{(?![^}]*textFormat: Text.PlainText))");
    eachSource([&](const QString &file, const QString &content) {
        if (file.endsWith(".qml"))
            EXPECT_FALSE(bare.match(content).hasMatch()) << qPrintable(file) << " has a Text: use Label";
    });
}

TEST(MarkupTest, NothingIsCalledModel)
{
    // Inside every delegate that name means the row.
    eachSource([](const QString &file, const QString &content) {
        static const QRegularExpression named(R"(\bid: model\b)");
        if (file.endsWith(".qml"))
            EXPECT_FALSE(named.match(content).hasMatch()) << qPrintable(file) << ": call it viewModel";
    });
}
