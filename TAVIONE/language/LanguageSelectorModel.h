#pragma once

#include "Platform/values/Observation.h"

#include <QtQml/qqmlregistration.h>

struct LanguageRow {
    Q_GADGET
    QML_VALUE_TYPE(languageRow)
    Q_PROPERTY(QString code MEMBER code CONSTANT)
    Q_PROPERTY(QString name MEMBER name CONSTANT)
    Q_PROPERTY(QString nativeName MEMBER nativeName CONSTANT)
    Q_PROPERTY(QString country MEMBER country CONSTANT)

public:
    QString code;
    QString name;
    /// The language's name for itself; empty where that equals `name`.
    QString nativeName;
    QString country;
};

/// The languages of the interface for the person to choose from; the choice applies at once.
class LanguageSelectorModel : public QObject {
    Q_OBJECT
    QML_ELEMENT
    Q_PROPERTY(QList<LanguageRow> languages READ languages CONSTANT)
    /// The code of the language in use.
    Q_PROPERTY(QString current READ current NOTIFY changed)

public:
    LanguageSelectorModel();

    QList<LanguageRow> languages() const;
    QString current() const;
    Q_INVOKABLE void choose(const QString &code);

Q_SIGNALS:
    void changed();

private:
    Observation language_;
};
