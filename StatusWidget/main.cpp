// The widget: a small window on the desktop that shows the tunnel and switches it, without the application.
// `StatusWidget --set on|off` only switches, and needs no display.

#include "Platform/desktop/Application.h"
#include "Platform/desktop/LoginItem.h"
#include "Platform/desktop/SingleInstance.h"
#include "Platform/notifications/Notifications.h"
#include "Platform/process/Program.h"
#include "Platform/tasks/TaskOwner.h"
#include "Platform/texts/Texts.h"
#include "Platform/tunnel/SleepWatch.h"
#include "Platform/values/Messages.h"
#include "StatusWidget/control/FailureNotice.h"
#include "StatusWidget/control/TunnelSwitch.h"
#include "StatusWidget/timeline/VPNTimeline.h"
#include "StatusWidget/views/VPNWidgetModel.h"
#include "StatusWidget/views/WidgetWindow.h"
#include "TAVIUIKit/UIKit.h"

/// Starts the application as its launcher does. It stands beside the widget, and in a build folder one door further.
static void openApplication()
{
    const auto here = QCoreApplication::applicationDirPath();
    if (!QProcess::startDetached(QStandardPaths::findExecutable("TAVIONE", {here, here + "/../TAVIONE"}), {}))
        qWarning("The application can't be started");
}

static int setTunnel(int argc, char **argv)
{
    const QCoreApplication application(argc, argv);
    const auto arguments = application.arguments().mid(1).join(' ');
    if (arguments != "--set on" && arguments != "--set off" && arguments != FailureNotice::argument) {
        std::fputs("Usage: StatusWidget [--set on|off]\n", stderr);
        return 2;
    }
    const World world;
    Program::beginLog();
    const auto clicks = observe<NotificationClicked>(openApplication);
    start([&]() -> Task<> {
        if (arguments == FailureNotice::argument) {
            co_await FailureNotice::show().ended();
            co_return QCoreApplication::exit();
        }
        const bool on = arguments == "--set on";
        const bool isDone = co_await TunnelSwitch::setAndWait(on);
        if (on && !isDone)
            FailureNotice::tell();
        QCoreApplication::exit(isDone ? 0 : 1);
    });
    return application.exec();
}

int main(int argc, char **argv)
{
    QCoreApplication::setApplicationName("StatusWidget");
    if (argc > 1)
        return setTunnel(argc, argv);

    const auto application = applicationPreferringX11(argc, argv);
    QQuickWindow::setGraphicsApi(QSGRendererInterface::Software);
    const SingleInstance instance(Program::builtIn()["name"].toString() + "-widget");
    if (!instance.isFirst())
        return instance.handOver({}) ? 0 : 1;

    const World world;
    Program::beginLog();
    const auto requests = observe<ApplicationWanted>(openApplication);
    const SleepWatch sleep([](bool isAsleep) {
        if (!isAsleep)
            VPNTimeline::shared().ask();
    });

    QQmlEngine engine;
    installUIKit(engine);
    WidgetWindow window(engine);
    window.show();
    LoginItem::shared().setEnabled(true, localized("launcher_widget_name"));
    QObject::connect(&instance, &SingleInstance::reopened, &window, &QWindow::requestActivate);
    QObject::connect(&window, &WidgetWindow::dismissed, [] {
        LoginItem::shared().setEnabled(false);
        QCoreApplication::exit();
    });
    return application->exec();
}
