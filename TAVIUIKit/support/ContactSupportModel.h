#pragma once

#include <QtQml/qqmlregistration.h>

/// What the support wants to know first: version, kind of device and account.
class ContactSupportModel : public QObject {
    Q_OBJECT
    QML_ELEMENT
    Q_PROPERTY(QString information READ information CONSTANT)

public:
    static QString information();
};
