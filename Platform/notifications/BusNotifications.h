#pragma once

#include "Platform/notifications/Notifications.h"
#include "Platform/tasks/TaskQueue.h"
#include "Platform/time/Clock.h"

#include <QDBusConnection>
#include <QDBusServiceWatcher>

/// Notifications through the session's notification service. That asks nobody for permission: it is given for as
/// long as the service answers, unless the person has switched ours off in the settings of GNOME, Plasma or
/// Cinnamon.
class BusNotifications : public QObject, public Notifications {
    Q_OBJECT
public:
    explicit BusNotifications(const QDBusConnection &bus = QDBusConnection::sessionBus());
    ~BusNotifications() override;

    Task<NotificationPermission> permission() override;
    Task<bool> requestPermission() override;
    Task<> show(Notification notification) override;
    Task<> withdraw(QString id) override;
    bool canOpenSettings() const override;
    void openSettings() override;

private Q_SLOTS:
    void noteClick(uint number);
    void noteEnd(uint number);

private:
    Task<> showNow(Notification notification);
    Task<> withdrawNow(QString id);
    Task<> calmNow();
    std::optional<QDBusMessage> beginCalming();
    Task<QStringList> capabilities();
    Task<QDBusMessage> call(Seconds limit, QString method, QVariantList arguments = {});

    QDBusConnection bus_;
    /// The service's successor numbers anew.
    QDBusServiceWatcher owner_;
    /// The service's numbers by our ids, for those that are open.
    QHash<QString, uint> numbers_;
    /// The urgent one that was shown last, until it is an ordinary one.
    std::optional<Notification> urgent_;
    Timer calming_;
    /// In uptime.
    Seconds silentUntil_{};
    /// A notification can only replace one whose number has come back.
    TaskQueue queue_;
};
