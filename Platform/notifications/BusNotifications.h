#pragma once

#include "Platform/notifications/Notifications.h"
#include "Platform/tasks/TaskOwner.h"

#include <QDBusConnection>

/// Notifications through the session's notification service. That asks nobody for permission: it is given for as
/// long as the service answers, and never denied, since the person could do nothing about that.
class BusNotifications : public Notifications {
public:
    explicit BusNotifications(const QDBusConnection &bus = QDBusConnection::sessionBus()) : bus_(bus) {}

    Task<NotificationPermission> permission() override;
    Task<bool> requestPermission() override;
    Task<> show(Notification notification) override;

private:
    Task<> showAfter(std::optional<Task<>> earlier, Notification notification);
    Task<QDBusMessage> call(QString method, QVariantList arguments = {});

    QDBusConnection bus_;
    /// The service's numbers by our ids, and the service's name on the bus: its successor numbers anew.
    QHash<QString, uint> numbers_;
    QString numberedBy_;
    std::optional<Task<>> latest_;
    TaskOwner tasks_;
};
