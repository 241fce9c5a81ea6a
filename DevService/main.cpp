// `DevService COMMAND…` runs the application, or any other command, beside the build's VPN service. For a brand without
// a service it lends one, and a tunnel engine. All end with the command.

#include "DevService/DevService.h"
#include "DevService/OwnVPNService.h"
#include "Platform/process/Program.h"
#include "Platform/vpn/VPNMessages.h"
#include "Platform/world/World.h"
#include "TAVICore/brand/BrandConfig.h"

#include <csignal>

int main(int argc, char **argv)
{
    const QCoreApplication application(argc, argv);
    const World world;
    const QTemporaryDir folder;
    std::optional<DevService> service;
    const auto &settings = Program::shared().settings;
    if (BrandConfig(settings).apiBaseURL == BrandConfig::defaultAPIBaseURL) {
        service.emplace();
        service->handOver(folder.path());
        qInfo("The brand names no service: DevService stands in at %s", qPrintable(service->origin()));
    }
    const OwnVPNService vpnService(VPNBus::name() + ".Dev", {}, QDBusConnection::sessionBus());

    QProcess command;
    command.setProcessChannelMode(QProcess::ForwardedChannels);
    command.setInputChannelMode(QProcess::ForwardedInputChannel);
    QObject::connect(&command, &QProcess::finished, &application, &QCoreApplication::exit);
    QObject::connect(&command, &QProcess::errorOccurred, &application, [&](QProcess::ProcessError error) {
        if (error == QProcess::FailedToStart)
            qFatal("%s", qPrintable(command.errorString()));
    });
    // Ctrl-C reaches the command too, and that decides.
    std::signal(SIGINT, [](int) {});
    command.start(application.arguments().value(1), application.arguments().mid(2));
    return QCoreApplication::exec();
}
