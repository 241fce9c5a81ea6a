#include "VPNService/ExtensionProcess.h"

#include "Platform/json/Json.h"
#include "Platform/log/Logger.h"
#include "Platform/process/Program.h"

/// Installed, it lies beside the service; in a build, in the folder of its module.
static QString programOf(const QString &provider)
{
    const QDir own(QCoreApplication::applicationDirPath());
    // The brand's other extensions run no tunnel.
    const QString name = "ZuriruExt";
    if (Program::shared().extensions.value(name) != provider)
        return {};
    return own.filePath(own.exists(name) ? name : QString("../%1/%1").arg(name));
}

bool ExtensionProcess::canStart(const QString &provider)
{
    const QFileInfo program(programOf(provider));
    return program.isFile() && program.isExecutable();
}

ExtensionProcess::ExtensionProcess(const QString &provider)
{
    process_.setProcessChannelMode(QProcess::ForwardedErrorChannel);
    QObject::connect(&process_, &QProcess::readyRead, [this] { read(); });
    QObject::connect(&process_, &QProcess::finished, [this] { end.call(); });
    QObject::connect(&process_, &QProcess::errorOccurred, [this, provider](QProcess::ProcessError error) {
        if (error != QProcess::FailedToStart)
            return;
        Logger("VPNService").error("The extension %s can't be started: %s", provider, process_.errorString());
        end.call();
    });
    process_.setProgram(programOf(provider));
}

ExtensionProcess::~ExtensionProcess()
{
    process_.disconnect();
    process_.kill();
    process_.waitForFinished();
}

void ExtensionProcess::send(const ExtensionOrder &order)
{
    // The process starts only now, since a start may fail on the spot, and nobody would have listened before.
    if (!std::exchange(wasStarted_, true))
        process_.start();
    if (process_.state() != QProcess::NotRunning)
        process_.write(encode(order) + '\n');
}

void ExtensionProcess::read()
{
    while (process_.canReadLine()) {
        if (const auto report = tryDecode<ExtensionReport>(process_.readLine()))
            reports.call(*report);
    }
}
