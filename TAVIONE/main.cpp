// The application: an icon in the tray, and the windows that it opens.

#include "Platform/desktop/AnnouncedStart.h"
#include "Platform/desktop/Application.h"
#include "Platform/desktop/BrandIcon.h"
#include "Platform/desktop/SingleInstance.h"
#include "Platform/desktop/Tray.h"
#include "Platform/process/Program.h"
#include "Platform/texts/Texts.h"
#include "Platform/world/World.h"
#include "TAVICore/language/LocalizationManager.h"
#include "TAVIONE/launch/Launch.h"
#include "TAVIONE/launch/MenuBarIcon.h"
#include "TAVIONE/launch/Presence.h"

#include <QMessageBox>
#include <QQuickWindow>

/// In place of a window that would open where the person doesn't see it.
static int refuseInThisSession()
{
    const World world;
    LocalizationManager::shared();
    const auto reason = localized("open_in_other_session");
    std::fputs(qUtf8Printable(reason + '\n'), stderr);
    QApplication::setLayoutDirection(Texts::shared().direction());
    QMessageBox window(QMessageBox::Information, QApplication::applicationName(), reason);
    window.addButton(localized("ok"), QMessageBox::AcceptRole);
    window.exec();
    return EXIT_FAILURE;
}

int main(int argc, char **argv)
{
    const auto facts = Program::builtIn();
    // The desktop shows it, and the question for the permission.
    QApplication::setApplicationName(facts["brand"][u"Name"].toString("TAVIONE"));
    QApplication::setQuitOnLastWindowClosed(false);
    // By this name a Wayland desktop finds the icon.
    QApplication::setDesktopFileName(facts["brand"][u"Identifier"].toString());
    const auto application = applicationPreferringX11(argc, argv);
    useBrandIcon();
    // Waking a graphics card takes longer than all that our windows draw, and more memory than the rest of the program.
    if (!qEnvironmentVariableIsSet("QT_QUICK_BACKEND"))
        QQuickWindow::setGraphicsApi(QSGRendererInterface::Software);

    const auto end = qScopeGuard(AnnouncedStart::endLast);
    const auto links = QCoreApplication::arguments().mid(1);
    const SingleInstance instance(facts["name"].toString());
    if (!instance.isFirst() && links.isEmpty() && instance.isInOtherSession())
        return refuseInThisSession();
    if (!instance.isFirst())
        return instance.handOver(links) ? 0 : 1;

    const World world;
    const Launch launch;
    QObject::connect(&launch, &Launch::ended, application.get(), [] { QCoreApplication::exit(); });
    QObject::connect(&instance, &SingleInstance::reopened, &launch, [] { Presence::open(); });
    QObject::connect(&instance, &SingleInstance::linksArrived, &launch, Presence::open);
    if (!links.isEmpty())
        Presence::open(links);

    std::optional<MenuBarIcon> icon;
    const auto tray = Tray::shared().isThere.observe([&icon](bool isThere) {
        if (isThere && !icon)
            icon.emplace();
    });
    return application->exec();
}
