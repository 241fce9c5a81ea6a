/*
 * Prepares requests and sends them. send() has stamp() complete the address and add the common
 * headers, then transmit() picks the way: the fixed address if one is set, else APIHosts with the
 * shared session or a fresh one. Whatever fails in send() comes out as an APIError, while
 * transmit() and transmitPatiently() pass on what the transport throws.
 */
#include "TAVICore/api/APIClient.h"

#include "Platform/process/Program.h"
#include "Platform/world/World.h"
#include "TAVICore/account/AuthState.h"
#include "TAVICore/api/APIError.h"
#include "TAVICore/brand/BrandInfo.h"
#include "TAVICore/catalogue/VPNEntries.h"
#include "TAVICore/credentials/KeychainHelper.h"
#include "TAVICore/credentials/SharedAuthKeychain.h"
#include "TAVICore/events/AnomalyReporter.h"
#include "TAVICore/hosts/APIHosts.h"
#include "TAVICore/hosts/CertificatePinningDelegate.h"
#include "TAVICore/hosts/DirectIPHTTPClient.h"
#include "TAVICore/language/LocalizationManager.h"
#include "TAVICore/log/AppLogger.h"
#include "TAVICore/network/ClientPublicIP.h"

static SessionOptions sessionOptions(CachePolicy cachePolicy)
{
    return {.idleLimit = 30s,
            .totalLimit = 60s,
            .cachePolicy = cachePolicy,
            .trust = CertificatePinningDelegate(),
            .isOwnHost = APIHosts::isOwnHost};
}

APIClient &APIClient::shared()
{
    return World::shared<APIClient>();
}

APIClient::APIClient() : session_(sessionOptions(CachePolicy::Protocol)) {}

std::optional<QString> APIClient::getAuthToken() const
{
    return KeychainHelper::shared().getToken();
}

bool APIClient::saveAuthToken(const QString &token, std::source_location caller)
{
    const auto &signedOut = AuthState::shared().signedOutDeliberately;
    // This only reports: the token is saved all the same. The default argument is evaluated at the
    // call, so the report names the function that saved the token.
    if (signedOut && signedOut()) {
        AnomalyReporter::report("token_saved_after_signout",
                                {{"caller", caller.function_name()}, {"origin", caller.file_name()}});
    }
    return KeychainHelper::shared().saveToken(token);
}

void APIClient::clearAuthToken()
{
    KeychainHelper::shared().deleteToken();
}

void APIClient::setLimitedDirectIP(const std::optional<QString> &address)
{
    if (address == limitedDirectIP_)
        return;
    limitedDirectIP_ = address;
    AppLogger::api.info("APIClient: limited-mode direct backend IP = %@", address.value_or("nil"));
}

Task<Response> APIClient::transmit(Request request, bool freshSession)
{
    // The fixed address goes before everything else: freshSession has no effect then, and 25s
    // takes the place of the request's own limit.
    if (limitedDirectIP_)
        co_return co_await DirectIPHTTPClient::shared().perform(request, *limitedDirectIP_, 25s);
    if (!freshSession)
        co_return co_await APIHosts::shared().data(request, &session_);
    // A new session has no open connection to reuse. It has to outlive the request, since APIHosts
    // gets only a pointer to it; the co_await here keeps it alive until the reply is there.
    Session fresh(sessionOptions(CachePolicy::IgnoreAll));
    co_return co_await APIHosts::shared().data(request, &fresh);
}

Task<Response> APIClient::transmitPatiently(Request request)
{
    if (limitedDirectIP_)
        co_return co_await DirectIPHTTPClient::shared().perform(request, *limitedDirectIP_, request.timeLimit);
    auto options = sessionOptions(CachePolicy::Protocol);
    // With a time limit of 120s the server may be silent for 120s, and the whole exchange may take
    // 60s + 120s = 180s. Without the longer total, the silence alone could use it up.
    options.idleLimit = request.timeLimit;
    options.totalLimit += request.timeLimit;
    Session patient(options);
    co_return co_await APIHosts::shared().data(request, &patient);
}

Task<Response> APIClient::send(Request request, APIOptions options)
{
    try {
        // The co_await must stand inside the try: were the task handed on instead, its errors
        // would pass the handlers below by.
        co_return co_await transmit(stamp(std::move(request), options), options.freshSession);
    } catch (const APIError &) {
        throw;
    } catch (...) {
        // Must be called within the handler, because networkError() picks up the current exception
        // as its cause.
        throw APIError::networkError();
    }
}

/// The whole request as it goes out at this moment.
Request APIClient::stamp(Request request, const APIOptions &options) const
{
    // A path such as "/user/profile" gets the base address put before it; a full address stays as
    // it is.
    if (!request.url.startsWith("http"))
        request.url.prepend(BrandInfo::apiBaseURL());
    // Strict mode mends nothing, so callers must encode the values they put into a path or query.
    const QUrl url(request.url, QUrl::StrictMode);
    if (!url.isValid() || url.host().isEmpty())
        throw APIError(APIError::InvalidURL);
    // The request's own policy comes first, then that of the options; with neither, the session's
    // applies.
    if (!request.cachePolicy)
        request.cachePolicy = options.cachePolicy;

    const auto &program = Program::shared();
    auto &headers = request.headers;
    headers.add("Content-Type", "application/json");
    headers.add("User-Agent", "TAVIONE-macOS/1.0");
    if (!program.version.isEmpty())
        headers.add("X-App-Version", program.version);
    if (!program.build.isEmpty())
        headers.add("X-App-Build", program.build);
    headers.add("X-Client-Language", LocalizationManager::shared().apiLanguageCode());
    headers.add("X-TAVI-Source", "app");
    BrandInfo::stampAppBundle(request);
    if (VPNEntries::shared().enabled)
        headers.add("X-TAVI-Client-Caps", "entries-v1");

    // What follows tells of the person or the device, so it goes only to addresses that count as
    // confidential. Put new headers of that sort below this line.
    if (!APIHosts::isConfidential(request.url))
        return request;
    const auto deviceId = SharedAuthKeychain::getOrCreateDeviceId();
    if (!SharedAuthKeychain::isDeviceIdProvisional())
        headers.add("X-Device-Id", deviceId);
    // A missing or unusable token is no error here: the request goes out without the header.
    if (const auto token = options.requiresAuth ? getAuthToken() : std::nullopt; token && isUsable(*token))
        headers.add("Authorization", "Bearer " + *token);
    if (const auto publicIP = ClientPublicIP::cachedSnapshot())
        headers.add("X-Client-Public-IP", *publicIP);
    return request;
}
