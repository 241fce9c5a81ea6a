#pragma once

/// Keeps what is logged while it lives, a line "info API: text" each, instead of printing it.
class RecordedLog {
public:
    RecordedLog();
    RecordedLog(const RecordedLog &) = delete;
    ~RecordedLog();

    QStringList lines() const;

private:
    QtMessageHandler before_;
};
