#pragma once

#include "Platform/tasks/TaskOwner.h"
#include "Platform/values/Observation.h"

#include <QtQml/qqmlregistration.h>

/// What the system allows the application: a VPN profile and notifications. Both can be asked for here.
class PermissionsModel : public QObject {
    Q_OBJECT
    QML_ELEMENT
    Q_PROPERTY(Permission vpn MEMBER vpn_ NOTIFY changed)
    Q_PROPERTY(Permission notifications MEMBER notifications_ NOTIFY changed)
    Q_PROPERTY(bool canRequestNotifications READ canRequestNotifications NOTIFY changed)

public:
    enum Permission { Unknown, Granted, Refused, Unavailable };
    Q_ENUM(Permission)

    PermissionsModel();

    /// Reads both permissions anew. Call it at each showing; a return from another program, which may have changed
    /// them, is noticed here.
    Q_INVOKABLE void refresh();
    /// Asks for a VPN profile, unless there is one. The request goes on when the settings close.
    Q_INVOKABLE void requestVPNConfiguration();
    bool canRequestNotifications() const;
    /// Opens the desktop's settings when notifications are switched off there, and asks anew when nobody has answered.
    Q_INVOKABLE void requestNotificationPermission();

Q_SIGNALS:
    void changed();

private:
    Task<> readVPN();
    Task<> readNotifications();
    Task<> awaitRequest();
    Task<> askForNotifications();

    Permission vpn_ = Unknown;
    Permission notifications_ = Unknown;
    bool isRequesting_ = false;
    Observation focus_;
    TaskOwner tasks_;
};
