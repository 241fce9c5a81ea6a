#pragma once

#include "Platform/tasks/Task.h"
#include "TAVICore/account/Devices.h"

/// The account's devices, and this installation with its push messages.
namespace api {

Task<UserDevicesResponse> fetchUserDevices();
Task<> removeDevice(QString deviceId);

Task<> registerDevice(QString fcmToken, DeviceRegistrationInfo deviceInfo);
Task<> unregisterDevice(QString fcmToken);
/// Takes the device off an account that has just been left, with that account's token.
Task<> unregisterDevice(QString fcmToken, QString authToken);
Task<> updateDeviceLanguage(QString fcmToken, QString language);
Task<> reportNotificationPermission(NotificationPermissionPayload permission);
Task<> sendHeartbeat(HeartbeatPayload heartbeat);

} // namespace api
