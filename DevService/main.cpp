// `DevService COMMAND…` runs the application, or any other command, beside the build's VPN service. For a brand without
// a service it lends one, and a tunnel engine. All end with the command.
// `DevService` alone is only the service, and prints what a deployment must know to use it.

#include "DevService/DevService.h"
#include "DevService/OwnVPNService.h"
#include "Platform/files/Files.h"
#include "Platform/process/EndSignals.h"
#include "Platform/process/Program.h"
#include "Platform/vpn/VPNMessages.h"
#include "Platform/world/World.h"
#include "TAVICore/brand/BrandConfig.h"

#include <csignal>

namespace {

/// Starts the service as it was left, and has it remember every change.
void standIn(std::optional<DevService> &service, const QDir &folder)
{
    const auto path = folder.filePath("memory.json");
    service.emplace(Memory::read(path));
    service->answered = [&service, path, written = QByteArray()]() mutable {
        if (const auto memory = encode(service->memory()); memory != written && Files::replace(path, memory))
            written = memory;
    };
    service->answered();
    service->handOver(folder);
}

int serveAlone(const DevService &service)
{
    const auto &settings = Program::shared().settings;
    QTextStream(stdout) << "address      " << settings["APIBaseURL"].toString() << "\npin          "
                        << settings["APIKeyPins"][0].toString() << "\ncertificate  "
                        << qEnvironmentVariable("SSL_CERT_FILE") << "\nengine       " << service.engine() << Qt::endl;
    const EndSignals end(QCoreApplication::quit);
    return QCoreApplication::exec();
}

int run(const QStringList &words)
{
    QProcess command;
    command.setProcessChannelMode(QProcess::ForwardedChannels);
    command.setInputChannelMode(QProcess::ForwardedInputChannel);
    QObject::connect(&command, &QProcess::finished, QCoreApplication::exit);
    QObject::connect(&command, &QProcess::errorOccurred, [&](QProcess::ProcessError error) {
        if (error == QProcess::FailedToStart)
            qFatal("%s", qPrintable(command.errorString()));
    });
    // Ctrl-C reaches the command too, and that decides.
    std::signal(SIGINT, [](int) {});
    command.start(words.first(), words.mid(1));
    return QCoreApplication::exec();
}

} // namespace

int main(int argc, char **argv)
{
    const QCoreApplication application(argc, argv);
    const World world;
    const auto command = application.arguments().mid(1);
    const QDir folder(Files::shared().container(Program::shared().brandIdentifier + ".DevService").value());

    QLockFile lock(folder.filePath("lock"));
    lock.setStaleLockTime(0);
    if (!lock.tryLock(0) && lock.error() == QLockFile::LockFailedError) {
        std::fputs("DevService is running already\n", stderr);
        return 1;
    }

    std::optional<DevService> service;
    if (command.isEmpty()) {
        standIn(service, folder);
        return serveAlone(*service);
    }
    if (BrandConfig(Program::shared().settings).apiBaseURL == BrandConfig::defaultAPIBaseURL) {
        standIn(service, folder);
        qInfo("The brand names no service: DevService stands in at %s", qPrintable(service->origin()));
    }
    const OwnVPNService vpnService(VPNBus::name() + ".Dev", {}, QDBusConnection::sessionBus());
    return run(command);
}
