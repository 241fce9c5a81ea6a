#include "ZuriruExt/provider/TunnelLog.h"

#include "Platform/files/Files.h"
#include "Platform/time/Clock.h"
#include "TAVICore/log/AppLogger.h"
#include "TAVICore/tunnel/ZuriruLogFiles.h"

constexpr qint64 maxLogSize = 512 * 1024;

static QByteArray stamped(const QString &line)
{
    return QString("[%1] %2\n").arg(Clock::shared().date().toString(Qt::ISODate), line).toUtf8();
}

void TunnelLog::write(const QString &line)
{
    AppLogger::vpn.info("PacketZuriru: %s", line);
    const auto file = ZuriruLogFiles::current();
    if (!file)
        return;
    if (QFileInfo(*file).size() > maxLogSize)
        Files::move(*file, ZuriruLogFiles::previous().value_or(QString()));
    Files::append(*file, stamped(line));
}

void TunnelLog::noteProcessStart()
{
    if (const auto file = ZuriruLogFiles::init())
        Files::replace(*file,
                       stamped(QString("ZuriruExt started, process %1").arg(QCoreApplication::applicationPid())));
}
