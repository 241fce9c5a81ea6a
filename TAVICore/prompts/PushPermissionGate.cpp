/*
 * Decides when to remind someone who has denied notifications, and with which text. Each refresh
 * reads the permission, compares it with the one stored last time, and raises `shouldShowReminder`
 * if the settings and the time since the last reminder allow it. Dismissals are counted in the
 * standard defaults and can change the interval; a granted permission clears both the count and
 * the time.
 */
#include "TAVICore/prompts/PushPermissionGate.h"

#include "Platform/world/World.h"
#include "TAVICore/language/LocalizationManager.h"
#include "TAVICore/prompts/PromptsAPI.h"

static constexpr auto lastShownKey = "push_reminder.last_shown_at";
static constexpr auto dismissCountKey = "push_reminder.dismiss_count";
static constexpr auto lastStatusKey = "push_reminder.last_status";

static qint64 dismissCount()
{
    return Defaults::standard().get<qint64>(dismissCountKey, 0);
}

static bool isDue(const PushReminderConfig &settings, PushPermissionGate::Trigger trigger)
{
    if (!settings.enabled || (trigger == PushPermissionGate::coldStart && !settings.showOnColdStart)
        || (trigger == PushPermissionGate::foregroundReturn && !settings.showOnForegroundReturn))
        return false;
    // With `afterDismissCount` at 3, two dismissals still use the normal interval and the third
    // switches to the escalated one.
    const qint64 hours = dismissCount() >= settings.escalation.afterDismissCount
        ? settings.escalation.intervalHoursAfterEscalation
        : settings.minIntervalHours;
    // Before the first reminder there is no date, so it is due at once.
    return !happenedWithin(lastShownKey, Seconds(1h) * hours);
}

PushPermissionGate::PushPermissionGate(QString variant)
    : config({"PushReminderConfigService", "push_reminder", 6h, api::fetchPushReminderConfig,
              PushReminderConfig::builtIn()}),
      variant_(std::move(variant))
{
}

PushPermissionGate &PushPermissionGate::shared()
{
    return World::shared<PushPermissionGate>();
}

Task<> PushPermissionGate::refresh(Trigger trigger)
{
    static constexpr const char *names[]{"not_determined", "denied", "authorized", "provisional"};
    status = co_await Notifications::shared().permission();
    auto &defaults = Defaults::standard();
    // Has to be read before the next line overwrites it. The word must equal the entry in `names`,
    // or a change from denied to granted goes unnoticed.
    const bool wasDenied = defaults.get<QString>(lastStatusKey) == "denied";
    defaults.set(lastStatusKey, QString(names[int(status.get())]));

    if (isGranted(status)) {
        if (wasDenied)
            analyticsLogger("push_permission_granted_after_reminder");
        // Should the permission be denied again later, reminders start over with no waiting time
        // and no escalation.
        defaults.removeAll({lastShownKey, dismissCountKey});
    }
    if (status != NotificationPermission::denied) {
        // The status is tested again after the settings arrive, because it may have changed during
        // that wait. When no reminder is due, the flag keeps its value, so one already on screen
        // isn't taken away.
        shouldShowReminder = false;
    } else if (isDue(co_await config.current(), trigger) && status == NotificationPermission::denied) {
        shouldShowReminder = true;
        // The interval runs from the showing, whatever the person then does with the reminder.
        defaults.set(lastShownKey, Clock::shared().date());
        analyticsLogger("push_reminder_shown");
    }
}

Task<QString> PushPermissionGate::currentBodyText()
{
    const auto settings = co_await config.current();
    // The fallback is worked out even when the service's text is found, so the built-in settings
    // must hold an English text for both "messenger" and "vpn". Any other variant falls back to
    // the "vpn" one.
    co_return settings.bodyText(variant_, LocalizationManager::shared().currentLanguageCode())
        .value_or(*PushReminderConfig::builtIn().bodyText(variant_ == "messenger" ? variant_ : "vpn", "en"));
}

void PushPermissionGate::userTappedOpenSettings()
{
    analyticsLogger("push_reminder_open_settings_tapped");
    shouldShowReminder = false;
}

void PushPermissionGate::userTappedRemindLater()
{
    analyticsLogger("push_reminder_remind_later_tapped");
    // Only "later" counts towards escalation; opening the settings doesn't.
    Defaults::standard().set(dismissCountKey, dismissCount() + 1);
    shouldShowReminder = false;
}
