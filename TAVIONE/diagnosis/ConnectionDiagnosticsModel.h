#pragma once

#include "Platform/values/Observation.h"

#include <QtQml/qqmlregistration.h>

struct DiagnosisReason {
    Q_GADGET
    QML_VALUE_TYPE(diagnosisReason)
    Q_PROPERTY(QString key MEMBER key CONSTANT)
    Q_PROPERTY(QString text MEMBER text CONSTANT)

public:
    QString key;
    QString text;
};

struct DiagnosisRow {
    Q_GADGET
    QML_VALUE_TYPE(diagnosisRow)
    Q_PROPERTY(QString text MEMBER text CONSTANT)
    Q_PROPERTY(QString detail MEMBER detail CONSTANT)
    Q_PROPERTY(QString duration MEMBER duration CONSTANT)
    Q_PROPERTY(bool hasPassed MEMBER hasPassed CONSTANT)
    Q_PROPERTY(bool hasFailed MEMBER hasFailed CONSTANT)

public:
    QString text;
    QString detail;
    QString duration;
    /// `hasPassed` and `hasFailed` are both false when the check doesn't apply.
    bool hasPassed = false;
    bool hasFailed = false;
};

/// Presents the shared ConnectionDiagnostics to the diagnosis screen.
class ConnectionDiagnosticsModel : public QObject {
    Q_OBJECT
    QML_ELEMENT
    Q_PROPERTY(bool isRunning READ isRunning NOTIFY changed)
    /// How many of the checks are done, as in "5/13".
    Q_PROPERTY(QString progressText READ progressText NOTIFY changed)
    Q_PROPERTY(QString buttonText READ buttonText NOTIFY changed)
    Q_PROPERTY(bool isSent READ isSent NOTIFY changed)
    Q_PROPERTY(bool isUnsent READ isUnsent NOTIFY changed)
    /// The code by which the support finds the report, or the end of the device's id if sending failed.
    Q_PROPERTY(QString code READ code NOTIFY changed)
    /// The checks' results, listed only if sending failed, so that the person can tell them to the support.
    Q_PROPERTY(QList<DiagnosisRow> checks READ checks NOTIFY checksChanged)
    Q_PROPERTY(QList<DiagnosisReason> reasons READ reasons CONSTANT)
    Q_PROPERTY(QString reason READ reason NOTIFY changed)
    Q_PROPERTY(QString comment READ comment WRITE setComment NOTIFY changed)

public:
    ConnectionDiagnosticsModel();

    static bool isRunning();
    static QString progressText();
    static QString buttonText();
    static bool isSent();
    static bool isUnsent();
    static QString code();
    static QList<DiagnosisRow> checks();
    static QList<DiagnosisReason> reasons();
    static QString reason();
    static QString comment();

    void setComment(const QString &comment);
    /// Chooses the reason, or clears it if it is already chosen.
    Q_INVOKABLE void toggleReason(const QString &key);
    Q_INVOKABLE void run();
    Q_INVOKABLE void retryUpload();

Q_SIGNALS:
    void changed();
    /// This signal is separate from changed(), so that typing doesn't rebuild the rows.
    void checksChanged();

private:
    Observation state_;
};
