// The main() of every test program. `--file=NAME.cpp` runs the tests of one file, and fails when it
// holds none; all options of GoogleTest work too.

#include "Platform/desktop/Application.h"
#include "Platform/files/Files.h"
#include "Platform/network/SystemNetwork.h"

#include <gtest/gtest.h>

#include <QtGui>

static std::string testsOf(std::string_view file)
{
    std::string filter;
    const auto &all = *testing::UnitTest::GetInstance();
    for (int i = 0; i < all.total_test_suite_count(); ++i) {
        const auto &suite = *all.GetTestSuite(i);
        for (int j = 0; j < suite.total_test_count(); ++j) {
            const auto &test = *suite.GetTestInfo(j);
            if (std::string_view(test.file()).ends_with("/" + std::string(file)))
                filter += std::string(suite.name()) + "." + test.name() + ":";
        }
    }
    return filter;
}

/// A mistake in the markup is only a warning to Qt.
static void failOnMarkupErrors(QtMsgType type, const QMessageLogContext &context, const QString &line)
{
    if (line.startsWith("qrc:/"))
        ADD_FAILURE() << line.toStdString();
    std::fprintf(stderr, "%s\n", qPrintable(qFormatLogMessage(type, context, line)));
}

int main(int argc, char **argv)
{
    testing::InitGoogleTest(&argc, argv);
    if (argc > 1 && std::string_view(argv[1]).starts_with("--file=")) {
        const auto filter = testsOf(std::string_view(argv[1]).substr(7));
        if (filter.empty()) {
            std::fprintf(stderr, "no tests in %s\n", argv[1] + 7);
            return 1;
        }
        GTEST_FLAG_SET(filter, filter);
    }
    // Where programs leave word that they run.
    const QTemporaryDir runtimeFolder;
    qputenv("XDG_RUNTIME_DIR", QFile::encodeName(runtimeFolder.path()));
    if (!qEnvironmentVariableIsSet("QT_QPA_PLATFORM")) {
        // Two screens, one above the other.
        const auto file = runtimeFolder.filePath("screens.json");
        Files::replace(file, R"({"screens": [{"name": "one", "width": 800, "height": 800},
                                             {"name": "two", "width": 800, "height": 600, "y": 800}]})");
        qputenv("QT_QPA_PLATFORM", "offscreen:configfile=" + QFile::encodeName(file));
    }
    qputenv("QT_QUICK_BACKEND", "software");
    qputenv(SystemNetwork::loopbackOnly, "1");
    qInstallMessageHandler(failOnMarkupErrors);
    const auto application = applicationPreferringX11(argc, argv);
    return RUN_ALL_TESTS();
}
