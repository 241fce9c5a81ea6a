// `DevService COMMAND…` runs the application, or any other command. For a brand without a service it lends one,
// which ends with the command.

#include "DevService/DevService.h"
#include "Platform/process/Program.h"
#include "Platform/world/World.h"
#include "TAVICore/brand/BrandConfig.h"

#include <csignal>

/// Lets the programs that are started from here find what this one has made for them.
static void handOver(const char *variable, const QString &path, const QByteArray &content)
{
    QFile file(path);
    if (!file.open(QIODevice::WriteOnly) || file.write(content) != content.size())
        qFatal("Cannot write %s", qPrintable(path));
    qputenv(variable, QFile::encodeName(path));
}

int main(int argc, char **argv)
{
    const QCoreApplication application(argc, argv);
    const World world;
    const QTemporaryDir folder;
    std::optional<DevService> service;
    const auto &settings = Program::shared().settings;
    if (BrandConfig(settings).apiBaseURL == BrandConfig::defaultAPIBaseURL) {
        service.emplace();
        handOver("BRAND_SETTINGS", folder.filePath("settings.json"), printJson(settings));
        handOver("SSL_CERT_FILE", folder.filePath("root.pem"), service->authority.certificate().toPem());
        qInfo("The brand names no service: DevService stands in at %s", qPrintable(service->origin()));
    }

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
