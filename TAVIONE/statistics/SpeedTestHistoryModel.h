#pragma once

#include <QtQml/qqmlregistration.h>

class JsonFields;

/// The result of an earlier speed test, as it is stored and as its row says it.
struct SpeedTestHistoryItem {
    Q_GADGET
    QML_VALUE_TYPE(speedTestHistoryItem)
    Q_PROPERTY(QString date READ date CONSTANT)
    Q_PROPERTY(QString connection READ connection CONSTANT)
    /// Names the place of the test; empty when it is unknown.
    Q_PROPERTY(QString location READ location CONSTANT)
    Q_PROPERTY(QString quality READ quality CONSTANT)
    /// The colour of the result: 0 is red, 1 yellow, 2 green. Its thresholds are lower than those of `quality`.
    Q_PROPERTY(int grade READ grade CONSTANT)
    Q_PROPERTY(QString download READ download CONSTANT)
    Q_PROPERTY(QString upload READ upload CONSTANT)
    Q_PROPERTY(QString latency READ latency CONSTANT)

public:
    QString id;
    QDateTime timestamp;
    double downloadMbps = 0;
    double uploadMbps = 0;
    qint64 latencyMs = 0;
    QString protocolName;
    QString cfCode;
    QString cfCity;

    QString date() const;
    QString connection() const;
    QString location() const;
    QString quality() const;
    int grade() const { return downloadMbps >= 10 ? 2 : downloadMbps > 0 ? 1 : 0; }
    QString download() const;
    QString upload() const;
    QString latency() const;

    void fields(JsonFields &json);
};

/// The stored speed tests, the newest first, as they are when the page is built.
class SpeedTestHistoryModel : public QObject {
    Q_OBJECT
    QML_ELEMENT
    Q_PROPERTY(QList<SpeedTestHistoryItem> history READ history CONSTANT)

public:
    SpeedTestHistoryModel();

    const QList<SpeedTestHistoryItem> &history() const { return history_; }

private:
    QList<SpeedTestHistoryItem> history_;
};
