#pragma once

#include "Platform/values/Observation.h"

#include <QObject>

/// The languages of the interface for the person to choose from; the choice applies at once.
class LanguageSelectorModel : public QObject {
    Q_OBJECT
    Q_PROPERTY(QVariantList languages READ languages CONSTANT)
    /// The code of the one in use.
    Q_PROPERTY(QString current READ current NOTIFY changed)

public:
    LanguageSelectorModel();

    QVariantList languages() const;
    QString current() const;
    Q_INVOKABLE void choose(const QString &code);

Q_SIGNALS:
    void changed();

private:
    Observation language_;
};
