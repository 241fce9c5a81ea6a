#pragma once

#include "Platform/values/Observation.h"

#include <QtQml/qqmlregistration.h>

/// The notice of what the application collects. It asks for nothing.
class ConsentNoticeModel : public QObject {
    Q_OBJECT
    QML_ELEMENT
    /// The links to the terms and the privacy policy, as LinkText takes them.
    Q_PROPERTY(QString links READ links NOTIFY changed)

public:
    ConsentNoticeModel();

    QString links() const;

    /// Records that the notice was shown. `source` says where it was opened from.
    Q_INVOKABLE void noteShown(const QString &source);
    Q_INVOKABLE void noteClosed(const QString &source);

Q_SIGNALS:
    void changed();

private:
    Observation language_;
};
