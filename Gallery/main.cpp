// Draws states of screens (states/) and sheets of components (sheets/) to pictures in both looks, without a display:
// `./run --look NAME`, with `--size 420x720`, `--language ar`. Not part of the product.

#include "Gallery/Look.h"
#include "Gallery/Sheets.h"

#include <QCommandLineParser>
#include <QGuiApplication>

namespace {

/// A mistake in the markup is only a warning to Qt.
void failOnComplaints(QtMsgType, const QMessageLogContext &, const QString &line)
{
    if (line.startsWith("qrc:/"))
        ADD_FAILURE() << line.toStdString();
    else
        std::fprintf(stderr, "%s\n", qPrintable(line));
}

/// The states that a name stands for: those of a file, of a subject, or one ("Panel.Connected").
QStringList statesOf(const QString &name)
{
    QStringList states;
    const auto &all = *testing::UnitTest::GetInstance();
    for (int i = 0; i < all.total_test_suite_count(); ++i) {
        const auto &subject = *all.GetTestSuite(i);
        for (int j = 0; j < subject.total_test_count(); ++j) {
            const auto &test = *subject.GetTestInfo(j);
            const QString state = QString("%1.%2").arg(subject.name(), test.name());
            if (QStringList{"gallery", QFileInfo(test.file()).baseName(), subject.name(), state}.contains(name))
                states << state;
        }
    }
    return states;
}

} // namespace

int main(int argc, char **argv)
{
    qputenv("QT_QPA_PLATFORM", "offscreen");
    qputenv("QT_QUICK_BACKEND", "software");
    qputenv("QML_DISABLE_DISK_CACHE", "1"); // the sheets are never compiled ahead, see installUIKit()
    GTEST_FLAG_SET(brief, true);
    testing::InitGoogleTest(&argc, argv);
    qInstallMessageHandler(failOnComplaints);
    const QGuiApplication application(argc, argv);

    QCommandLineParser parser;
    parser.addPositionalArgument("names", "of sheets, states, their files or types of the markup; \"gallery\" for all");
    parser.addOptions({{"size", "of the pictures", "WIDTHxHEIGHT"},
                       {"language", "of the texts, and its direction", "CODE"},
                       {"check", "only whether they can be drawn"}});
    parser.addHelpOption();
    parser.process(application);
    const auto size = parser.value("size").split('x');
    wishes = {{size[0].toInt(), size.value(1).toInt()}, parser.value("language"), parser.isSet("check")};

    addSheets();
    QStringList states;
    const auto names = parser.positionalArguments();
    for (const auto &name : names.isEmpty() ? QStringList("gallery") : names) {
        if (statesOf(name).isEmpty())
            addBarePage(name);
        states << statesOf(name);
    }
    GTEST_FLAG_SET(filter, states.join(':').toStdString());
    return RUN_ALL_TESTS();
}
