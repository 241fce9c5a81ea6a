/*
 * Carries the requests about the account's devices and about this installation. They go through
 * the shared request helpers, except for the unregistering with a given token, which builds its
 * own request because that token belongs to an account already left. Registering also saves the
 * number that the service gives this installation.
 */
#include "TAVICore/account/DevicesAPI.h"

#include "TAVICore/account/AccountCaches.h"
#include "TAVICore/api/Requests.h"
#include "TAVICore/brand/BrandInfo.h"
#include "TAVICore/credentials/SharedAuthKeychain.h"

Task<UserDevicesResponse> api::fetchUserDevices()
{
    return get<UserDevicesResponse>("/user/devices");
}

Task<> api::removeDevice(QString deviceId)
{
    (co_await remove<SimpleResponse>("/user/devices/" + encoded(deviceId))).expectSuccess();
}

Task<> api::registerDevice(QString fcmToken, DeviceRegistrationInfo deviceInfo)
{
    // An ID from the caller wins; otherwise the installation's own is filled in.
    if (!deviceInfo.deviceId)
        deviceInfo.deviceId = SharedAuthKeychain::getOrCreateDeviceId();
    // Taken before the wait, so that the check below can notice a change of account in the
    // meantime.
    const AccountEpoch asked;
    const auto reply =
        co_await post<DeviceRegisterResponse>("/device/register", RegisterDeviceRequest{deviceInfo, fcmToken});
    // A late reply for an account that has been left saves nothing, and neither does one without a
    // number.
    if (reply.deviceId && asked.isCurrent())
        CurrentDeviceRow::save(*reply.deviceId);
}

Task<> api::unregisterDevice(QString fcmToken)
{
    if (!BrandInfo::isPartnerAuth())
        co_await remove<SimpleResponse>("/device/unregister", UnregisterDeviceRequest{fcmToken});
}

Task<> api::unregisterDevice(QString fcmToken, QString authToken)
{
    if (BrandInfo::isPartnerAuth())
        co_return;
    // The headers are set here by hand, as transmit() gets a finished request and the bearer must
    // be the token passed in.
    Request request{.method = "DELETE",
                    .url = BrandInfo::apiBaseURL() + "/device/unregister",
                    .body = encode(UnregisterDeviceRequest{fcmToken}),
                    .timeLimit = 12s};
    request.headers.set("Authorization", "Bearer " + authToken);
    request.headers.set("Content-Type", "application/json");
    BrandInfo::stampAppBundle(request);
    co_await APIClient::shared().transmit(request);
}

Task<> api::updateDeviceLanguage(QString fcmToken, QString language)
{
    co_await put<SimpleResponse>("/device/language", UpdateLanguageRequest{fcmToken, language});
}

Task<> api::reportNotificationPermission(NotificationPermissionPayload permission)
{
    return post("/device/notification-permission", permission);
}

Task<> api::sendHeartbeat(HeartbeatPayload heartbeat)
{
    return post("/device/heartbeat", heartbeat);
}
