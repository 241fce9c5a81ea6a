#pragma once

#include <QJsonObject>

class JsonFields;

/// The record of its memory use that a tunnel's engine may leave in the app group's folder.
struct XrayMemoryRecord {
    QString version;
    bool running = false;
    QDateTime started;
    QDateTime updated;
    qint64 samples = 0;
    double footprintMB = 0;
    double peakFootprintMB = 0;
    double minAvailableMB = 0;

    void fields(JsonFields &json);
};

/// The memory facts of the session that began at `since`, in seconds since 1970. Empty without a record of it.
QJsonObject memoryRecordFacts(double since);
