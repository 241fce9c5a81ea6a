#pragma once

class JsonFields;

/// One of the account's devices.
struct APIDeviceInfo {
    QString id;
    QString name;
    QString type;
    QString lastActive;
    std::optional<QString> platform;
    std::optional<QString> osVersion;
    std::optional<QString> appVersion;

    bool operator==(const APIDeviceInfo &) const = default;
    void fields(JsonFields &json);
};

struct UserDevicesResponse {
    bool success = false;
    QList<APIDeviceInfo> devices;

    void fields(JsonFields &json);
};

/// What the service is told of this installation when it signs in or registers for push messages.
struct DeviceRegistrationInfo {
    QString platform;
    std::optional<QString> appId;
    std::optional<QString> appVersion;
    std::optional<QString> deviceModel;
    std::optional<QString> osVersion;
    std::optional<QString> language;
    std::optional<QString> deviceId;

    void fields(JsonFields &json);
};

struct RegisterDeviceRequest : DeviceRegistrationInfo {
    QString fcmToken;

    void fields(JsonFields &json);
};

struct DeviceRegisterResponse {
    bool success = false;
    std::optional<QString> message;
    /// The service's number for this installation; see CurrentDeviceRow.
    std::optional<qint64> deviceId;

    void fields(JsonFields &json);
};

struct UnregisterDeviceRequest {
    QString fcmToken;

    void fields(JsonFields &json);
};

struct UpdateLanguageRequest {
    QString fcmToken;
    QString language;

    void fields(JsonFields &json);
};

struct NotificationPermissionPayload {
    QString deviceId;
    /// "notDetermined", "denied", "authorized", "provisional" or "unknown".
    QString permissionStatus;
    bool permissionGranted = false;

    void fields(JsonFields &json);
};

/// Tells the service at intervals that the device is alive.
struct HeartbeatPayload {
    QString deviceId;
    QString platform;
    QString deviceModel;
    QString osVersion;
    QString appVersion;
    QString osLanguage;
    QString appLanguage;
    std::optional<QString> pushToken;
    std::optional<QString> vpnStatus;
    std::optional<QString> vpnProtocol;
    std::optional<QString> appId;
    std::optional<QString> appstoreCountry;

    void fields(JsonFields &json);
};

/// Tells the service that the application was started.
struct AppLaunchedRequest {
    QString deviceId;
    QString platform;
    QString deviceModel;
    QString osVersion;
    QString appVersion;
    QString language;

    void fields(JsonFields &json);
};

/// What came of telling the service by which campaign the application was installed.
struct AcquisitionResponse {
    bool ok = false;
    std::optional<QString> status;

    void fields(JsonFields &json);
};
