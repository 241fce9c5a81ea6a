// Says how long the settings take from the press to the drawn window, and to each other tab. The figures that count are
// those of an optimised build: `build/plain/Gallery/Gallery SettingsSpeed`.

#include "DevService/DevService.h"
#include "Gallery/Look.h"
#include "TAVIONE/bypass/BypassSettingsManager.h"
#include "TAVIONE/settings/MacSettingsModel.h"

static void measure(const QString &what, const QString &tab)
{
    QElapsedTimer timer;
    timer.start();
    const auto workBefore = std::clock();
    auto &windows = MacWindowManager::shared();
    windows.openSettings(tab);
    QCoreApplication::processEvents();
    auto &window = *windows.window(MacWindowManager::Settings);
    EXPECT_FALSE(window.grabWindow().isNull());
    std::printf("%4lld ms (%4ld of work)  %s %s\n", timer.elapsed(),
                (std::clock() - workBefore) * 1000 / CLOCKS_PER_SEC, qPrintable(what), qPrintable(tab));
    EXPECT_EQ(Hands(window).item("tabs")->property("value"), tab);
}

TEST(SettingsSpeed, WithAHundredOwnDomains)
{
    const TestWorld world;
    const DevService service;
    holdSession();
    BypassSettingsManager::shared().startNewAccount();
    for (int i = 0; i < BypassSettingsManager::mostDomains; ++i)
        BypassSettingsManager::shared().addDomain(QString("site%1.example").arg(i));
    // The press is one in the panel, which has loaded the components.
    look(MacWindowManager::shared().panel());

    for (const QString round : {"first", "again"}) {
        measure(round + ", opening on", "general");
        for (const auto &tab : MacSettingsModel::tabs().mid(1))
            measure(round + ", to", tab.value);
        measure(round + ", only drawing", "about");
        MacWindowManager::shared().close(MacWindowManager::Settings);
        settle();
    }
}
