#pragma once

#include "Platform/values/Observation.h"

#include <QtQml/qqmlregistration.h>

/// The window of the first setup, which runs as soon as this is made.
class MacInitSetupModel : public QObject {
    Q_OBJECT
    QML_ELEMENT
    Q_PROPERTY(Phase phase READ phase NOTIFY changed)
    Q_PROPERTY(QString statusText READ statusText NOTIFY changed)
    /// The texts of the steps that are done.
    Q_PROPERTY(QStringList steps READ steps NOTIFY changed)

public:
    /// The values are in the same order as those of FirstSetup::Phase.
    enum Phase { Running, RestrictedArea, NeedsVPN, Done };
    Q_ENUM(Phase)

    MacInitSetupModel();

    Phase phase() const;
    QString statusText() const;
    QStringList steps() const;

    Q_INVOKABLE void retry();
    Q_INVOKABLE void skip();
    Q_INVOKABLE void cancel();

Q_SIGNALS:
    void changed();

private:
    Observation progress_;
};
