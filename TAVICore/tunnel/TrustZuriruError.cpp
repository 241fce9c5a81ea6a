#include "TAVICore/tunnel/TrustZuriruError.h"

static constexpr const char *descriptions[] = {
    "Failed to resolve hostname: ",
    "Configuration error: ",
    "Connection failed: ",
    "Invalid VPN state: ",
    "TrustZuriruClient.xcframework is not available",
    "Invalid TrustZuriru URI",
};

TrustZuriruError::TrustZuriruError(Kind kind, const QString &message)
    : kind(kind), text_(descriptions[kind] + message.toUtf8())
{
}
