#include "Platform/testing/RecordedLog.h"

namespace {

QMutex mutex;
QStringList recorded;

void record(QtMsgType type, const QMessageLogContext &context, const QString &line)
{
    static const QMap<QtMsgType, QString> names = {
        {QtDebugMsg, "debug"}, {QtInfoMsg, "info"}, {QtWarningMsg, "warning"}, {QtCriticalMsg, "error"}};
    // Nobody would live to read it.
    if (type == QtFatalMsg)
        std::fprintf(stderr, "%s\n", qPrintable(line));
    const QMutexLocker lock(&mutex);
    recorded << names.value(type) + " " + context.category + ": " + line;
}

} // namespace

RecordedLog::RecordedLog() : before_(qInstallMessageHandler(record)) {}

RecordedLog::~RecordedLog()
{
    qInstallMessageHandler(before_);
    recorded.clear();
}

QStringList RecordedLog::lines() const
{
    const QMutexLocker lock(&mutex);
    return recorded;
}
