/*
 * Keeps all notification settings as one JSON value under a single key of the standard defaults.
 * Saving replaces the whole value, so change a loaded copy rather than a fresh one.
 */
#include "TAVICore/notifications/NotificationSettings.h"

#include "Platform/defaults/Defaults.h"
#include "Platform/json/Json.h"

static constexpr auto storageKey = "notification_settings";

JSON_FIELDS(NotificationSettings, isEnabled, showPreview, playSound, vibrate, vpnNotifications,
            promotionalNotifications, updateNotifications)

NotificationSettings NotificationSettings::load()
{
    const auto stored = Defaults::standard().get(storageKey, QByteArray());
    // Nothing stored arrives as empty bytes; whatever fails to decode gives the built-in settings.
    return tryDecode<NotificationSettings>(stored).value_or(NotificationSettings());
}

void NotificationSettings::save() const
{
    Defaults::standard().set(storageKey, encode(*this));
}
