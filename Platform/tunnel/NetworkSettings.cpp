/*
 * Names the JSON fields of the settings and of their address families.
 */
#include "Platform/tunnel/NetworkSettings.h"

#include "Platform/json/JsonFields.h"

JSON_FIELDS(NetworkSettings::IP, addresses, includedRoutes, excludedRoutes)
JSON_FIELDS(NetworkSettings, remoteAddress, ipv4, ipv6, dnsServers, proxy, mtu, overheadBytes)
