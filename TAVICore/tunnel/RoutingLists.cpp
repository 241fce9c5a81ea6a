#include "TAVICore/tunnel/RoutingLists.h"

#include "Platform/defaults/Defaults.h"
#include "Platform/files/Files.h"
#include "Platform/json/Json.h"
#include "TAVICore/brand/AppGroup.h"

constexpr auto directAccessFile = "direct_access_domains.json";
constexpr auto limitedDnsKey = "vpnLimitedDns";

QStringList RoutingLists::directAccessDomains()
{
    const auto path = AppGroup::file(directAccessFile);
    const auto text = path ? Files::read(*path) : std::nullopt;
    return tryDecode<QStringList>(text.value_or(QByteArray())).value_or(QStringList());
}

bool RoutingLists::storeDirectAccessDomains(const QStringList &domains)
{
    const auto path = AppGroup::file(directAccessFile);
    return path && (domains.isEmpty() ? Files::remove(*path) : Files::replace(*path, encode(domains)));
}

QStringList RoutingLists::limitedDns()
{
    return AppGroup::defaults().get<QStringList>(limitedDnsKey, {});
}

void RoutingLists::storeLimitedDns(const QStringList &upstreams)
{
    AppGroup::defaults().set(limitedDnsKey, upstreams);
}
