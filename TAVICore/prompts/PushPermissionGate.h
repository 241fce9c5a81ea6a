#pragma once

#include "Platform/notifications/Notifications.h"
#include "TAVICore/prompts/CachedConfig.h"
#include "TAVICore/prompts/PushReminderConfig.h"

/// Decides when a person who has switched notifications off is reminded of them, and keeps the answers.
class PushPermissionGate {
public:
    enum Trigger { coldStart, foregroundReturn, returnFromSettings };

    explicit PushPermissionGate(QString variant = "vpn");
    static PushPermissionGate &shared();

    /// The permission as the last refresh found it.
    Published<NotificationPermission> status;
    /// True until the person answers, or the permission is no longer denied.
    Published<bool> shouldShowReminder;

    std::function<void(const QString &event)> analyticsLogger = [](const QString &) {};
    CachedConfig<PushReminderConfig> config;

    Task<> refresh(Trigger trigger);
    Task<QString> currentBodyText();
    void userTappedOpenSettings();
    void userTappedRemindLater();

private:
    const QString variant_;
};
