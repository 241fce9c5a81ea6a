// The extension's process: its line to the VPN service, and its end.

#include "Platform/json/Json.h"
#include "Platform/tunnel/ExtensionHost.h"
#include "Platform/tunnel/SleepWatch.h"

#include <QDBusMessage>

#include <csignal>
#include <fcntl.h>
#include <sys/prctl.h>
#include <unistd.h>

namespace {

/// Takes a standard stream for ourselves, so that no library prints into the line and no child keeps it open.
int takeOver(int stream, int replacement)
{
    const int own = fcntl(stream, F_DUPFD_CLOEXEC, 3);
    dup2(replacement, stream);
    return own;
}

/// The service alone ends this process. The end of a session signals both at once, and the tunnel is still to be
/// stopped in order.
void liveAsLongAsTheService()
{
    for (const int signal : {SIGTERM, SIGINT, SIGHUP, SIGPIPE})
        std::signal(signal, [](int) {});
    // A loop that hangs never sees the line close. The alarm ends it.
    std::signal(SIGUSR1, [](int) { alarm(5); });
    prctl(PR_SET_PDEATHSIG, SIGUSR1);
}

/// Any call lets the bus start the service again, which then raises what is armed. The first may still go to the
/// dead one.
void reviveService()
{
    const auto ping = QDBusMessage::createMethodCall(VPNBus::name(), VPNBus::path, "org.freedesktop.DBus.Peer", "Ping");
    const auto bus = QDBusConnection::sessionBus();
    if (bus.call(ping, QDBus::Block, 2000).type() != QDBusMessage::ReplyMessage)
        bus.call(ping, QDBus::Block, 2000);
}

} // namespace

int runTunnelExtension(const MakeProvider &makeProvider)
{
    liveAsLongAsTheService();
    const int orders = takeOver(STDIN_FILENO, open("/dev/null", O_RDONLY | O_CLOEXEC));
    QFile reports;
    reports.open(takeOver(STDOUT_FILENO, STDERR_FILENO), QIODevice::WriteOnly | QIODevice::Unbuffered);

    ExtensionHost host(makeProvider, [&](const ExtensionReport &report) { reports.write(encode(report) + '\n'); });
    const SleepWatch sleepWatch([&](bool isAsleep) { host.setAsleep(isAsleep); });

    QByteArray unread;
    const QSocketNotifier notifier(orders, QSocketNotifier::Read);
    QObject::connect(&notifier, &QSocketNotifier::activated, [&] {
        std::array<char, 65536> piece;
        const auto count = read(orders, piece.data(), piece.size());
        if (count <= 0) {
            reviveService();
            // The engine's threads may still run, and all that it has set up ends with the process.
            std::_Exit(EXIT_FAILURE);
        }
        unread.append(piece.data(), count);
        for (qsizetype end; (end = unread.indexOf('\n')) >= 0; unread.remove(0, end + 1)) {
            if (const auto order = tryDecode<ExtensionOrder>(unread.left(end)))
                host.receive(*order);
        }
    });
    return QCoreApplication::exec();
}
