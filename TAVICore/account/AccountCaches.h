#pragma once

struct APIDeviceInfo;
struct APIUserProfile;

// What the application last knew of the account, for its screens to show before the service answers. Lost
// when the person signs out or the device goes over to another account.

struct UserProfileCache {
    static void save(const APIUserProfile &profile);
    static std::optional<APIUserProfile> load();
    static void clear();
};

struct UserRoleCache {
    static std::optional<QString> currentRole();
    static bool isAdmin();
    /// Keeps the old role when the profile has none, or an empty one.
    static void update(const APIUserProfile &profile);
    static void clear();
};

/// The service's number for this installation, which names it in the list of devices.
struct CurrentDeviceRow {
    /// The message that save() posts.
    struct WasSaved {};

    static void save(qint64 row);
    static std::optional<QString> load();
    static void clear();
};

struct UserDevicesCache {
    static void save(const QList<APIDeviceInfo> &devices);
    static QList<APIDeviceInfo> load();
    static void clear();
};
