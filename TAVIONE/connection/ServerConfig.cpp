#include "TAVIONE/connection/ServerConfig.h"

#include "Platform/defaults/Defaults.h"
#include "Platform/json/Json.h"
#include "TAVICore/log/AppLogger.h"

const QStringList &textsOf(VPNProtocolType)
{
    static const QStringList texts{"trusttunnel"};
    return texts;
}

JSON_FIELDS(ServerConfig, id, name, country, countryCode, address, protocolType, isFavorite)

QList<ServerConfig> loadCachedServers()
{
    try {
        return decode<QList<ServerConfig>>(Defaults::standard().get("cachedServers", QByteArray("[]")));
    } catch (const JsonError &error) {
        AppLogger::vpn.error("Failed to load cached servers: %s", error.what());
        return {};
    }
}
