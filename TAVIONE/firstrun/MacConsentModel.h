#pragma once

#include <QtQml/qqmlregistration.h>

/// Asks for the person's consent to what the application collects. Without it nothing goes on.
class MacConsentModel : public QObject {
    Q_OBJECT
    QML_ELEMENT
    Q_PROPERTY(bool showDeclined MEMBER showDeclined_ NOTIFY changed)

public:
    MacConsentModel();

    Q_INVOKABLE void agree();
    Q_INVOKABLE void decline();
    Q_INVOKABLE void reconsider();

Q_SIGNALS:
    void changed();

private:
    bool showDeclined_ = false;
};
