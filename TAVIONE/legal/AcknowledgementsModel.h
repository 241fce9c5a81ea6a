#pragma once

#include <QtQml/qqmlregistration.h>

/// A screenful of a licence.
struct LicencePassage {
    Q_GADGET
    QML_VALUE_TYPE(licencePassage)
    Q_PROPERTY(QString title MEMBER title CONSTANT)
    Q_PROPERTY(QString text MEMBER text CONSTANT)

public:
    /// The licence's title, set only in its first passage.
    QString title;
    QString text;
};

/// The licences of the libraries that the application is built with (libraries.txt). Together they are a book: hence
/// in passages, of which a list lays out only those in sight.
class AcknowledgementsModel : public QObject {
    Q_OBJECT
    QML_ELEMENT
    Q_PROPERTY(QList<LicencePassage> passages MEMBER passages CONSTANT)

public:
    AcknowledgementsModel();

    QList<LicencePassage> passages;
};
