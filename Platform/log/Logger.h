#pragma once

#include "Platform/texts/Format.h"

/// Stands in a log line for an argument that nobody may read there.
FormatArgument redacted(const auto &)
{
    return "<private>";
}

/// One category of a program's log. Lines go to the journal when it reads our standard error, and there
/// plainly otherwise. A level that is off costs a comparison.
///
///     AppLogger::auth.error("Sign-in of %@ failed: %s", redacted(email), reason);
///
/// Debug lines are off until QT_LOGGING_RULES="API.debug=true" (or "*.debug=true") turns them on. Qt's own
/// messages take the same road.
class Logger {
public:
    explicit Logger(const char *category) : category_(category, QtInfoMsg) {}

    /// The name under which the whole program logs; set first thing in main().
    static void setSubsystem(const QString &subsystem);

    template <class... Arguments> void debug(const char *format, const Arguments &...arguments) const
    {
        write(QtDebugMsg, format, arguments...);
    }
    template <class... Arguments> void info(const char *format, const Arguments &...arguments) const
    {
        write(QtInfoMsg, format, arguments...);
    }
    template <class... Arguments> void warning(const char *format, const Arguments &...arguments) const
    {
        write(QtWarningMsg, format, arguments...);
    }
    template <class... Arguments> void error(const char *format, const Arguments &...arguments) const
    {
        write(QtCriticalMsg, format, arguments...);
    }

private:
    template <class... Arguments> void write(QtMsgType level, const char *format, const Arguments &...arguments) const
    {
        if (category_.isEnabled(level))
            print(level, formatted(QString::fromUtf8(format), arguments...));
    }
    void print(QtMsgType level, const QString &line) const;

    QLoggingCategory category_;
};
