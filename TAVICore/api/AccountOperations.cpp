/*
 * Turns operations on the account, its devices and its messaging into requests, mainly through
 * get(), post(), put() and remove(). Many just hand on the reply; fetchProfile() and
 * registerDevice() also store part of it, and the removals of a device or the account check that
 * it reports success. Under partner sign-in neither form of unregisterDevice() sends anything.
 */
#include "TAVICore/account/AccountCaches.h"
#include "TAVICore/account/Devices.h"
#include "TAVICore/account/Messaging.h"
#include "TAVICore/api/Endpoints.h"
#include "TAVICore/brand/BrandInfo.h"
#include "TAVICore/content/RemoteConfig.h"
#include "TAVICore/credentials/AuthIdentityCache.h"
#include "TAVICore/credentials/SharedAuthKeychain.h"
#include "TAVICore/language/LocalizationManager.h"

Task<APIUserProfile> APIClient::fetchProfile()
{
    const auto profile = co_await get<APIUserProfile>("/user/profile");
    if (hasAuthToken()) { // nothing is kept of a person who has signed out meanwhile
        UserProfileCache::save(profile);
        AuthIdentityCache::update(profile);
        UserRoleCache::update(profile);
    }
    // The caller gets the profile even if the caches were left alone.
    co_return profile;
}

Task<APIUserProfile> APIClient::updateProfile(UpdateProfileRequest profile)
{
    return put<APIUserProfile>("/user/profile", profile);
}

Task<> APIClient::registerDevice(QString fcmToken, DeviceRegistrationInfo deviceInfo)
{
    // An id set by the caller is kept; only a missing one is filled in.
    if (!deviceInfo.deviceId)
        deviceInfo.deviceId = SharedAuthKeychain::getOrCreateDeviceId();
    const auto reply =
        co_await post<DeviceRegisterResponse>("/device/register", RegisterDeviceRequest{deviceInfo, fcmToken});
    // A reply without an id leaves the saved row as it was.
    if (reply.deviceId)
        CurrentDeviceRow::save(*reply.deviceId);
}

Task<UserDevicesResponse> APIClient::fetchUserDevices()
{
    return get<UserDevicesResponse>("/user/devices");
}

/// For what must not seem done when it isn't.
static void expectSuccess(const SimpleResponse &reply)
{
    // A reply can have status 200 and still say success = false, which is no error to the
    // transport. It becomes a ServerError with status 200, and errorDescription() then shows the
    // service's message.
    if (!reply.success)
        throw APIError::serverError(200, reply.message.value_or("Unknown error"));
}

Task<> APIClient::removeDevice(QString deviceId)
{
    // The id becomes a segment of the path, so it is encoded first.
    expectSuccess(co_await remove<SimpleResponse>("/user/devices/" + encoded(deviceId)));
}

Task<> APIClient::deleteAccount()
{
    expectSuccess(co_await remove<SimpleResponse>("/user/account"));
}

Task<> APIClient::unregisterDevice(QString fcmToken)
{
    if (!BrandInfo::isPartnerAuth())
        co_await remove<SimpleResponse>("/device/unregister", UnregisterDeviceRequest{fcmToken});
}

Task<> APIClient::unregisterDevice(QString fcmToken, QString authToken)
{
    if (BrandInfo::isPartnerAuth())
        co_return;
    // transmit() adds no common headers, so the full address, the token, the content type and the
    // bundle stamp are all set here. The token comes from the caller, so the request doesn't
    // depend on what the keychain holds by now.
    Request request{.method = "DELETE",
                    .url = BrandInfo::apiBaseURL() + "/device/unregister",
                    .body = encode(UnregisterDeviceRequest{fcmToken}),
                    .timeLimit = 12s};
    request.headers.set("Authorization", "Bearer " + authToken);
    request.headers.set("Content-Type", "application/json");
    BrandInfo::stampAppBundle(request);
    // The reply is dropped whatever its status, and only a failure of the transport is thrown.
    // With a limited direct address, transmit() allows 25s instead of the 12s set above.
    co_await transmit(request);
}

Task<> APIClient::updateDeviceLanguage(QString fcmToken, QString language)
{
    co_await put<SimpleResponse>("/device/language", UpdateLanguageRequest{fcmToken, language});
}

Task<> APIClient::reportNotificationPermission(NotificationPermissionPayload permission)
{
    return post("/device/notification-permission", permission);
}

Task<> APIClient::sendHeartbeat(HeartbeatPayload heartbeat)
{
    return post("/device/heartbeat", heartbeat);
}

Task<AuthDeeplinkResponse> APIClient::generateAuthDeeplink(QString source, std::optional<QString> to)
{
    return post<AuthDeeplinkResponse>("/auth/link/generate", AuthDeeplinkRequest{source, to});
}

Task<LegalDocumentsResponse> APIClient::fetchLegalDocuments()
{
    const auto code = LocalizationManager::shared().apiLanguageCode();
    // Takes the first part that isn't empty: "pt-BR" becomes "pt". An empty code leaves nothing,
    // and "en" is asked for below.
    const auto language = code.section('-', 0, 0, QString::SectionSkipEmpty);
    return get<LegalDocumentsResponse>("/legal?lang=" + (language.isEmpty() ? "en" : language));
}

Task<MatrixLoginResponse> APIClient::matrixLogin()
{
    return post<MatrixLoginResponse>("/matrix/login", EmptyRequest());
}

Task<ReportClientResponse> APIClient::reportClient(QString bundleId)
{
    return post<ReportClientResponse>("/auth/report-client", ReportClientRequest{bundleId});
}

Task<TurnCredentialsResponse> APIClient::fetchTurnCredentials()
{
    return get<TurnCredentialsResponse>("/calls/turn-credentials");
}

Task<VoipTokenResponse> APIClient::registerVoipToken(QString token, QString bundleId)
{
    return post<VoipTokenResponse>("/calls/voip-token", VoipTokenRequest{token, bundleId});
}

Task<VoipTokenResponse> APIClient::registerVoipPusher(QString token, QString bundleId)
{
    // Takes the same body and reply as registerVoipToken(); only the path differs.
    return post<VoipTokenResponse>("/calls/register-voip-pusher", VoipTokenRequest{token, bundleId});
}

Task<UserDirectoryResponse> APIClient::searchUsers(QString query, int limit, int offset)
{
    // All three values go into one arg() call, which replaces the markers in a single pass. With
    // chained calls, the "%2" in an encoded comma, "%2C", would be taken for the marker of the
    // limit.
    return get<UserDirectoryResponse>(
        QStringLiteral("/users/search?q=%1&limit=%2&offset=%3")
            .arg(encoded(query.trimmed()), QString::number(limit), QString::number(offset)));
}
