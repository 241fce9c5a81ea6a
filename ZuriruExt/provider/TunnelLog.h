#pragma once

#include "Platform/texts/Format.h"

/// The extension's log: the system's, and a file that outlives the process and that the application reads for its
/// diagnosis. Nothing is masked here.
struct TunnelLog {
    static void write(const QString &line);
    /// The sign that the process has begun at all, in a file of its own.
    static void noteProcessStart();
};

template <class... Arguments> void tunnelLog(const char *format, const Arguments &...arguments)
{
    TunnelLog::write(formatted(QString::fromUtf8(format), arguments...));
}
