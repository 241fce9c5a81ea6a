#pragma once

#include "Platform/notifications/Notifications.h"

/// The notifications of a TestWorld, which only remember what they were asked to show.
class TestNotifications : public Notifications {
public:
    static TestNotifications &shared() { return static_cast<TestNotifications &>(Notifications::shared()); }

    /// While it is not determined, the desktop is one without notifications.
    NotificationPermission status = NotificationPermission::authorized;
    QList<Notification> shown;
    QStringList withdrawn;
    bool hasSettings = true;
    int settingsOpened = 0;

    Task<NotificationPermission> permission() override { co_return status; }
    Task<bool> requestPermission() override
    {
        if (status == NotificationPermission::notDetermined)
            throw std::runtime_error("no notification service");
        co_return isGranted(status);
    }
    Task<> show(Notification notification) override
    {
        if (co_await requestPermission())
            shown << notification;
    }
    Task<> withdraw(QString id) override
    {
        withdrawn << id;
        co_return;
    }
    bool canOpenSettings() const override { return hasSettings; }
    void openSettings() override { ++settingsOpened; }
};
