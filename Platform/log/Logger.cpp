#include "Platform/log/Logger.h"

#include <sys/socket.h>
#include <sys/un.h>
#include <systemd/sd-journal.h>
#include <unistd.h>

namespace {

QByteArray &identifier()
{
    static QByteArray name;
    return name;
}

/// Whoever starts programs for the desktop connects it to the journal's socket, or to that of a journal of its own.
bool isJournalOurErrorOutput()
{
    sockaddr_un peer{};
    socklen_t length = sizeof peer;
    return getpeername(STDERR_FILENO, reinterpret_cast<sockaddr *>(&peer), &length) == 0 && peer.sun_family == AF_UNIX
        && qstrncmp(peer.sun_path, "/run/systemd/journal", 20) == 0;
}

int priority(QtMsgType level)
{
    switch (level) {
    case QtDebugMsg:
        return LOG_DEBUG;
    case QtInfoMsg:
        return LOG_INFO;
    case QtWarningMsg:
        return LOG_WARNING;
    default:
        return LOG_ERR;
    }
}

void writeToJournal(QtMsgType level, const QMessageLogContext &context, const QString &line)
{
    sd_journal_send("MESSAGE=%s", qUtf8Printable(line), "PRIORITY=%i", priority(level), "SYSLOG_IDENTIFIER=%s",
                    identifier().constData(), "CATEGORY=%s", context.category ? context.category : "default", nullptr);
}

} // namespace

void Logger::setSubsystem(const QString &subsystem)
{
    identifier() = subsystem.toUtf8();
    if (isJournalOurErrorOutput())
        qInstallMessageHandler(writeToJournal);
    else
        qSetMessagePattern("%{time HH:mm:ss.zzz} %{type} %{category}: %{message}");
}

void Logger::print(QtMsgType level, const QString &line) const
{
    qt_message_output(level, QMessageLogContext(nullptr, 0, nullptr, category_.categoryName()), line);
}
