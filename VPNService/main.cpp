// The session's VPN service, started by the bus when a program needs it, and at login. Who starts it by hand may
// answer the permission question beforehand: `VPNService --permission=grant`, or `=refuse`.

#include "Platform/json/Json.h"
#include "Platform/process/Program.h"
#include "Platform/world/World.h"
#include "VPNService/BusService.h"

#include <QDBusConnectionInterface>

/// The window is another program's, since this one must run without a display. All but a yes is a no.
static Task<bool> askThePerson(PermissionRequest request)
{
    const auto arguments = QCoreApplication::arguments();
    if (arguments.contains("--permission=grant") || arguments.contains("--permission=refuse"))
        co_return arguments.contains("--permission=grant");

    const Promise<bool> answer;
    QProcess question;
    question.setProcessChannelMode(QProcess::ForwardedChannels);
    QObject::connect(&question, &QProcess::errorOccurred, [answer] { answer.finish(false); });
    QObject::connect(&question, &QProcess::finished, [answer](int code) { answer.finish(code == EXIT_SUCCESS); });
    question.start(QCoreApplication::applicationDirPath() + "/VPNPermission", {});
    // Among the arguments Qt would take some names for its own options.
    question.write(encode(request));
    question.closeWriteChannel();
    co_return co_await answer;
}

int main(int argc, char **argv)
{
    const QCoreApplication application(argc, argv);
    const World world;
    Program::beginLog(VPNBus::name());
    BusService service(askThePerson);
    if (service.takeName())
        return QCoreApplication::exec();

    // The bus and the login may both start one.
    const auto *bus = QDBusConnection::sessionBus().interface();
    if (bus && bus->isServiceRegistered(VPNBus::name()))
        return EXIT_SUCCESS;
    qCritical("The VPN service can't take its name on the session bus");
    return EXIT_FAILURE;
}
