#pragma once

#include "Platform/time/Clock.h"

#include <QtQml/qqmlregistration.h>

/// AuthWaitProgress as its card shows it, four times a second.
class AuthWaitProgressModel : public QObject {
    Q_OBJECT
    QML_ELEMENT
    /// How many seconds after the wait's beginning the card offers to cancel.
    Q_PROPERTY(double cancelAfter MEMBER cancelAfter_)
    Q_PROPERTY(bool onScreen READ isOnScreen WRITE setOnScreen)
    Q_PROPERTY(QStringList steps READ steps NOTIFY changed)
    /// A StepState for each step.
    Q_PROPERTY(QList<int> states READ states NOTIFY changed)
    Q_PROPERTY(double fraction READ fraction NOTIFY changed)
    Q_PROPERTY(QString note READ note NOTIFY changed)
    Q_PROPERTY(bool offersCancel READ offersCancel NOTIFY changed)

public:
    AuthWaitProgressModel();

    bool isOnScreen() const { return isOnScreen_; }
    void setOnScreen(bool isOnScreen);
    QStringList steps() const;
    QList<int> states() const;
    double fraction() const;
    QString note() const;
    bool offersCancel() const;

Q_SIGNALS:
    void changed();

private:
    double cancelAfter_ = 0;
    bool isOnScreen_ = false;
    Timer ticks_;
};
