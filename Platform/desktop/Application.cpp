#include "Platform/desktop/Application.h"

#include <QSessionManager>

std::unique_ptr<QApplication> applicationPreferringX11(int &argc, char **argv)
{
    constexpr auto variable = "QT_QPA_PLATFORM";
    const auto given = qgetenv(variable);
    if (qEnvironmentVariableIsSet("DISPLAY") && (given.isEmpty() || given.startsWith("wayland")))
        qputenv(variable, "xcb;wayland");
    auto application = std::make_unique<QApplication>(argc, argv);
    // The programs that this one starts get the variable as it was.
    given.isEmpty() ? qunsetenv(variable) : qputenv(variable, given);
    // A desktop that restores its last session starts what ran then: beside the start at login, and against the switch
    // for that.
    const auto stayOut = [](QSessionManager &session) { session.setRestartHint(QSessionManager::RestartNever); };
    QObject::connect(application.get(), &QGuiApplication::saveStateRequest, stayOut);
    return application;
}
