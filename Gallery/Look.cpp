/*
 * Draws a window in the light and the dark look, one after the other, and fails the running test
 * when a picture is blank. The global `wishes` set language and size, and decide whether the
 * pictures are saved or only checked. The helpers for session and language change shared objects,
 * so they have to run before the window is drawn.
 */
#include "Gallery/Look.h"

#include "TAVICore/account/CurrentAccount.h"
#include "TAVICore/credentials/KeychainHelper.h"
#include "TAVICore/language/LocalizationManager.h"
#include "TAVIONE/shell/Interface.h"
#include "TAVIONE/shell/SystemExtensionManager.h"
#include "TAVIUIKit/theme/Theme.h"

#include <QTest>

namespace {

constexpr auto folder = "build/look";
/// Animations that end get this time to do so, in milliseconds.
constexpr int patience = 400;

// Compares every second pixel of every second row with the first pixel of its row, so a very small
// detail can slip between the samples.
bool isBlank(const QImage &picture)
{
    // Row by row, since the ground of a window blends from top to bottom.
    for (int y = 0; y < picture.height(); y += 2)
        for (int x = 1; x < picture.width(); x += 2)
            if (picture.pixel(x, y) != picture.pixel(0, y))
                return false;
    // A picture without pixels gets here with nothing compared, so a failed grab counts as blank
    // too.
    return true;
}

QString fileFor(const QString &step, const QString &look)
{
    // There is no current test outside a running one, so look() may only be called from within a
    // test.
    const auto &test = *testing::UnitTest::GetInstance()->current_test_info();
    QStringList words{test.test_suite_name(), test.name(), step, look};
    // Without a step its empty word would leave a double dash in the name.
    words.removeAll(QString());
    return QString("%1/%2.png").arg(folder, words.join('-').replace('/', '-'));
}

} // namespace

void look(QQuickWindow &window, const QString &step)
{
    if (!wishes.language.isEmpty())
        speak(wishes.language);
    if (!wishes.size.isEmpty())
        window.resize(wishes.size);
    window.setVisible(true);
    for (const QString look : {"light", "dark"}) {
        Theme::choose(look);
        settle();
        QTest::qWait(wishes.onlyCheck ? 20 : patience);
        const QImage picture = window.grabWindow();
        const QString file = fileFor(step, look);
        EXPECT_FALSE(isBlank(picture)) << qPrintable(file) << " shows nothing";
        if (!wishes.onlyCheck) {
            EXPECT_TRUE(QDir().mkpath(folder) && picture.save(file));
            std::puts(qPrintable(file));
        }
    }
}

Page::Page(const QString &type, const QVariantMap &properties, QSize size) : QQuickView(&Interface::shared(), nullptr)
{
    resize(size);
    showPage(*this, type, {"notices", "feedback"}, properties);
}

void holdSession()
{
    KeychainHelper::shared().saveToken("gallery");
    CurrentAccount::shared().publish();
    SystemExtensionManager::shared().isInstalled = true;
}

void speak(const QString &language)
{
    LocalizationManager::shared().setLanguage(language);
    settle();
}
