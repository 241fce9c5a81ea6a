/*
 * Maps the device records to and from the service's JSON, either under the names of their members
 * or under keys written out by hand.
 */
#include "TAVICore/account/Devices.h"

#include "Platform/json/Json.h"

JSON_FIELDS(APIDeviceInfo, id, name, type, lastActive, platform, osVersion, appVersion)
JSON_FIELDS(UserDevicesResponse, success, devices)
JSON_FIELDS(DeviceRegistrationInfo, platform, appId, appVersion, deviceModel, osVersion, language, deviceId)
JSON_FIELDS(DeviceRegisterResponse, success, message, deviceId)
JSON_FIELDS(UnregisterDeviceRequest, fcmToken)
JSON_FIELDS(UpdateLanguageRequest, fcmToken, language)
JSON_FIELDS(AcquisitionResponse, ok, status)
JSON_FIELDS(AppLaunchedRequest, deviceId, platform, deviceModel, osVersion, appVersion, language)

void RegisterDeviceRequest::fields(JsonFields &json)
{
    // The base's fields go into the same object, so fcmToken lies beside them and not in a nested
    // one.
    DeviceRegistrationInfo::fields(json);
    json(NAMED(fcmToken));
}

void NotificationPermissionPayload::fields(JsonFields &json)
{
    json("deviceUniqueId", deviceId);
    json(NAMED(permissionStatus, permissionGranted));
}

void HeartbeatPayload::fields(JsonFields &json)
{
    // Keys and arguments pair up by position: the fourth key, os_version, takes the fourth
    // argument, osVersion. Reordering one list alone would send values under the wrong keys.
    json("device_id, platform, device_model, os_version, app_version, os_language, app_language", deviceId, platform,
         deviceModel, osVersion, appVersion, osLanguage, appLanguage);
    json("push_token, vpn_status, vpn_protocol, app_id, appstore_country", pushToken, vpnStatus, vpnProtocol, appId,
         appstoreCountry);
}
