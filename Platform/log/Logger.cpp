#include "Platform/log/Logger.h"

#include <sys/stat.h>
#include <systemd/sd-journal.h>
#include <unistd.h>

namespace {

QByteArray &identifier()
{
    static QByteArray name;
    return name;
}

/// The service manager names the journal's stream by device and inode.
bool isJournalOurErrorOutput()
{
    struct stat file;
    return fstat(STDERR_FILENO, &file) == 0
        && qgetenv("JOURNAL_STREAM") == QByteArray::number(file.st_dev) + ':' + QByteArray::number(file.st_ino);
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
