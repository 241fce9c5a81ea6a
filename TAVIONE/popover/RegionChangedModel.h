#pragma once

#include "Platform/time/Clock.h"
#include "Platform/values/Observation.h"

#include <QtQml/qqmlregistration.h>

/// Tells for three seconds that the service sees the device in another country.
class RegionChangedModel : public QObject {
    Q_OBJECT
    QML_ELEMENT
    /// The code of the new country; empty while there is nothing to tell.
    Q_PROPERTY(QString country MEMBER country_ NOTIFY changed)
    Q_PROPERTY(QString title MEMBER title_ NOTIFY changed)

public:
    RegionChangedModel();

    Q_INVOKABLE void dismiss();

Q_SIGNALS:
    void changed();

private:
    QString country_;
    QString title_;
    Timer end_;
    Observation news_;
};
