#pragma once

#include "Platform/tasks/TaskOwner.h"
#include "Platform/time/Clock.h"

#include <QtQml/qqmlregistration.h>

/// Explains the VPN permission. Its button makes the profile, for which the VPN service asks the person.
class VPNPermissionGateModel : public QObject {
    Q_OBJECT
    QML_ELEMENT
    Q_PROPERTY(bool asking MEMBER asking_ NOTIFY changed)
    /// Why the last request brought no permission; empty before the first.
    Q_PROPERTY(QString problem MEMBER problem_ NOTIFY changed)

public:
    VPNPermissionGateModel();

    /// Asks for the permission. After twenty seconds without an answer the button may be pressed again, and then waits
    /// for the same request.
    Q_INVOKABLE void agree();

Q_SIGNALS:
    void changed();

private:
    Task<> request();
    void setAsking(bool asking);

    bool asking_ = false;
    QString problem_;
    bool isRequesting_ = false;
    Timer patience_;
    TaskOwner tasks_;
};
