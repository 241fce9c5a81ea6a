#pragma once

#include "Platform/tasks/Task.h"

enum class NotificationPermission { notDetermined, denied, authorized, provisional };

inline bool isGranted(NotificationPermission permission)
{
    return permission == NotificationPermission::authorized || permission == NotificationPermission::provisional;
}

/// All texts are plain.
struct Notification {
    /// A later one with the same id takes its place.
    QString id;
    QString title;
    QString body;
    /// The name of what a click does, for desktops that make a button of it.
    QString action;
    /// Shows over a full screen too.
    bool isUrgent = false;

    bool operator==(const Notification &) const = default;
};

/// The person has clicked on one.
struct NotificationClicked {};

/// The desktop's notifications. A test sees in TestNotifications what was shown.
class Notifications {
public:
    static Notifications &shared();
    virtual ~Notifications() = default;

    virtual Task<NotificationPermission> permission() = 0;
    /// Both throw std::runtime_error on a desktop that shows none.
    virtual Task<bool> requestPermission() = 0;
    virtual Task<> show(Notification notification) = 0;
    /// Takes one back that has become untrue, if the desktop still has it. Never throws.
    virtual Task<> withdraw(QString id) = 0;

    /// Whether the desktop has a page of settings, known to us, on which notifications are switched on and off.
    virtual bool canOpenSettings() const = 0;
    virtual void openSettings() = 0;
};
