#pragma once

class JsonFields;

/// Which notifications the person wants, and how. All is on until something usable is stored.
struct NotificationSettings {
    bool isEnabled = true;
    bool showPreview = true;
    bool playSound = true;
    bool vibrate = true;
    bool vpnNotifications = true;
    bool promotionalNotifications = true;
    bool updateNotifications = true;

    static NotificationSettings load();
    void save() const;

    bool operator==(const NotificationSettings &) const = default;
    void fields(JsonFields &json);
};
