#include "Platform/testing/RecordedLog.h"

namespace {

QMutex mutex;
QStringList recorded;
QtMessageHandler testsOwn;

void record(QtMsgType type, const QMessageLogContext &context, const QString &line)
{
    static const QMap<QtMsgType, QString> names = {
        {QtDebugMsg, "debug"}, {QtInfoMsg, "info"}, {QtWarningMsg, "warning"}, {QtCriticalMsg, "error"}};
    // Nobody would live to read the one, and a complaint of the markup must fail the test.
    if (type == QtFatalMsg || line.startsWith("qrc:/"))
        testsOwn(type, context, line);
    const QMutexLocker lock(&mutex);
    recorded << names.value(type) + " " + context.category + ": " + line;
}

} // namespace

RecordedLog::RecordedLog() : before_(qInstallMessageHandler(record))
{
    if (before_ != record)
        testsOwn = before_;
}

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
