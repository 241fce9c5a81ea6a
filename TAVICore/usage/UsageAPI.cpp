/*
 * Wraps the service's usage and speed test endpoints, one request for each function, with the
 * reply decoded into the type the caller gets.
 */
#include "TAVICore/usage/UsageAPI.h"

#include "TAVICore/account/SignIn.h"
#include "TAVICore/api/Requests.h"
#include "TAVICore/brand/BrandInfo.h"

Task<VPNUsageStats> api::fetchVPNUsageStats()
{
    return get<VPNUsageStats>("/vpn/usage-stats");
}

Task<QList<VPNDailyUsage>> api::fetchVPNDailyUsage(int days)
{
    // This endpoint is given by its full address from the API's origin, not by a path as the
    // others are.
    const QString url = BrandInfo::apiOrigin() + "/api/vpn/analytics/me/daily?days=" + QString::number(days);
    // Awaited here, unlike the others, because only the series is handed on from the reply.
    co_return (co_await get<VPNDailyUsageResponse>(url)).series;
}

Task<ConfigOwnerSubscriptionResponse> api::fetchSubscriptionByConfigToken(QString configToken)
{
    return post<ConfigOwnerSubscriptionResponse>("/subscription/by-config-token",
                                                 AuthByConfigTokenRequest{configToken});
}

Task<QJsonObject> api::reserveSpeedTest()
{
    return post<QJsonObject>("/speedtest/reserve", EmptyRequest());
}

Task<QJsonObject> api::reportSpeedTest(QJsonObject result)
{
    return post<QJsonObject>("/speedtest/report", result);
}
