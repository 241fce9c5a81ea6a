/*
 * Runs the VPN service as a child process, from its start until end(). The constructor waits for
 * its name on the bus, and a crash starts it again.
 */
#include "DevService/OwnVPNService.h"

#include <QDBusConnectionInterface>

#include <csignal>
#include <sys/prctl.h>

OwnVPNService::OwnVPNService(const QString &name, const QStringList &options, const QDBusConnection &bus)
{
    // Must be set before the start, as the child inherits the environment of that moment.
    qputenv("VPN_SERVICE_NAME", name.toUtf8());
    process_.setProcessChannelMode(QProcess::ForwardedChannels);
    // Runs in the child before the program does: the kernel then ends it with SIGTERM when its
    // parent dies, even if no destructor runs.
    process_.setChildProcessModifier([] { prctl(PR_SET_PDEATHSIG, SIGTERM); });
    process_.start(QCoreApplication::applicationDirPath() + "/../VPNService/VPNService", options);
    // Also stops when the process has ended by itself, as the name might then never appear. The
    // wait is a pause of 5 ms at most between two looks.
    while (process_.state() != QProcess::NotRunning && !(bus.interface() && bus.interface()->isServiceRegistered(name)))
        process_.waitForFinished(5);
    if (process_.error() == QProcess::FailedToStart)
        qFatal("Cannot start %s", qPrintable(process_.program()));
    QObject::connect(
        &process_, &QProcess::finished, &process_,
        [this](int, QProcess::ExitStatus status) {
            if (status == QProcess::CrashExit)
                process_.start();
        },
        Qt::QueuedConnection);
}

void OwnVPNService::end()
{
    // Comes first, because death by SIGTERM counts as a crash and would start the service again.
    process_.disconnect();
    process_.terminate();
    process_.waitForFinished();
}
