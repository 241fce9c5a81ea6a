#include "ZuriruExt/provider/ProviderErrors.h"

#include "Platform/keychain/Keychain.h"
#include "TAVICore/brand/BrandConfig.h"
#include "TAVICore/tunnel/DesiredState.h"
#include "TAVICore/tunnel/ProviderMessages.h"
#include "TAVICore/tunnel/TrustZuriruError.h"

using ProviderError::domain;

constexpr auto stopReasonDomain = "ZuriruExt.PacketZuriruStopReason";

VPNError ProviderErrors::noConfiguration()
{
    return {domain, -1, "No VPN configuration found"};
}

VPNError ProviderErrors::unavailable()
{
    return {domain, -2, "VPN unavailable"};
}

VPNError ProviderErrors::invalidConfiguration()
{
    return {domain, -3, "Invalid config format"};
}

VPNError ProviderErrors::switchedOff()
{
    VPNError error(domain, -4, "The app has the VPN switched off");
    error.waitsFor = {BrandConfig::current().appGroup, DesiredState::key};
    return error;
}

VPNError ProviderErrors::noEngine()
{
    VPNError error(domain, -5, "No tunnel engine is installed");
    error.isFinal = true;
    return error;
}

VPNError ProviderErrors::keychainLocked()
{
    VPNError error(domain, ProviderError::keychainLocked, "The keychain with the entry's credentials is locked");
    error.isFinal = Keychain::shared().hasDeclined();
    return error;
}

VPNError ProviderErrors::unresolved(const QString &host)
{
    const TrustZuriruError error(TrustZuriruError::configurationError, "dns_unresolved: " + host);
    return {"ZuriruExt.TrustZuriruError", error.kind, QString::fromUtf8(error.what())};
}

VPNError ProviderErrors::carriedNothing()
{
    return {stopReasonDomain, 0, "The tunnel is up but carries no traffic"};
}

VPNError ProviderErrors::sessionLost()
{
    return {stopReasonDomain, 1, "The engine has lost the tunnel"};
}
