#include "TAVIONE/connection/ConnectFailureText.h"

#include "Platform/tasks/TaskErrors.h"
#include "Platform/texts/Texts.h"
#include "Platform/vpn/VPNError.h"
#include "TAVICore/api/APIError.h"
#include "TAVICore/api/UserFacingError.h"
#include "TAVICore/tunnel/ProviderMessages.h"
#include "TAVICore/tunnel/TrustZuriruError.h"
#include "TAVIONE/connection/VPNManagerError.h"
#include "TAVIONE/connection/config/PersonalConfig.h"

bool isKeychainLocked(const VPNError &error)
{
    return error.domain == ProviderError::domain && error.code == ProviderError::keychainLocked;
}

QString connectFailureText(const std::exception_ptr &error)
{
    if (const auto own = errorAs<VPNManagerError>(error))
        return own->errorDescription();
    if (const auto api = errorAs<APIError>(error))
        return api->kind == APIError::ServerError ? UserFacingError::message(error) : api->errorDescription();
    if (errorAs<ConfigListError>(error))
        return localized("connect_reason_no_configuration");
    if (errorAs<TrustZuriruError>(error))
        return localized("connect_reason_invalid_configuration");
    const auto system = errorAs<VPNError>(error);
    if (system && system->is(VPNError::serviceUnavailable))
        return localized("vpn_service_unavailable");
    if (system && system->is(VPNError::storageFailed))
        return localized("vpn_profile_not_stored");
    if (system && isKeychainLocked(*system))
        return localized("connect_reason_keychain");
    // The extension gives up for good only when it has no engine.
    return system && system->isFinal ? localized("connect_reason_no_engine") : localized("connect_reason_failed");
}
