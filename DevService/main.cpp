// `DevService COMMAND…` runs the application, or any other command, beside the build's VPN service. For a brand without
// a service it lends one, and a tunnel engine. All end with the command. A second one joins what the first has, and
// ends with that. `DevService` alone is only the service, and prints what a deployment must know to use it.

#include "DevService/DevService.h"
#include "DevService/OwnVPNService.h"
#include "Platform/files/Files.h"
#include "Platform/process/EndSignals.h"
#include "Platform/process/Program.h"
#include "Platform/vpn/VPNMessages.h"
#include "Platform/world/World.h"
#include "TAVICore/brand/BrandConfig.h"

#include <QDBusConnectionInterface>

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

/// `others` is the lock of the run that this one has joined, if it has.
int run(const QStringList &words, QLockFile *others)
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
    QTimer look;
    QObject::connect(&look, &QTimer::timeout, [&] {
        if (others->tryLock(0))
            command.terminate();
    });
    if (others)
        look.start(500ms);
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
    const bool isFirst = lock.tryLock(0) || lock.error() != QLockFile::LockFailedError;

    std::optional<DevService> service;
    if (command.isEmpty()) {
        if (!isFirst) {
            std::fputs("DevService is running already\n", stderr);
            return 1;
        }
        standIn(service, folder);
        return serveAlone(*service);
    }
    if (BrandConfig(Program::shared().settings).apiBaseURL == BrandConfig::defaultAPIBaseURL) {
        if (isFirst) {
            standIn(service, folder);
            qInfo("The brand names no service: DevService stands in at %s", qPrintable(service->origin()));
        } else {
            DevService::joinOther(folder);
        }
    }
    const auto bus = QDBusConnection::sessionBus();
    const auto name = VPNBus::name() + ".Dev";
    if (bus.interface() && bus.interface()->isServiceRegistered(name))
        qputenv("BESIDE_ANOTHER_RUN", "1");
    const OwnVPNService vpnService(name, {}, bus);
    return run(command, isFirst ? nullptr : &lock);
}
