/*
 * Fetches the content and settings that the service provides, and reports back what was delivered,
 * shown or measured. Each method makes at most one request and keeps nothing itself. Texts that go
 * into a query are encoded first.
 */
#include "TAVICore/api/Endpoints.h"
#include "TAVICore/brand/BrandInfo.h"
#include "TAVICore/content/HomeContent.h"
#include "TAVICore/content/LifecycleScreens.h"
#include "TAVICore/content/RemoteConfig.h"
#include "TAVICore/network/NetworkPolicy.h"
#include "TAVICore/prompts/AppRatingConfig.h"
#include "TAVICore/prompts/PushReminderConfig.h"

Task<SDKConfigResponse> APIClient::fetchSDKConfig()
{
    return get<SDKConfigResponse>("/sdk-config");
}

Task<MobileCardsResponse> APIClient::fetchCards(QString lang)
{
    // Takes the place of the session's policy, so that the cards come from the service and not
    // from a cache.
    return get<MobileCardsResponse>("/cards?lang=" + encoded(lang), {.cachePolicy = CachePolicy::IgnoreAll});
}

Task<LifecycleScreensResponse> APIClient::fetchLifecycleScreens(QString lang)
{
    return get<LifecycleScreensResponse>("/lifecycle-screens?lang=" + encoded(lang));
}

Task<LifecycleNextResponse> APIClient::fetchLifecycleNext(QString trigger, QString lang)
{
    // Without a language the parameter is left out, not sent empty: the trigger "start" alone
    // gives "/lifecycle-next?trigger=start".
    const QString language = lang.isEmpty() ? "" : "&lang=" + encoded(lang);
    return get<LifecycleNextResponse>("/lifecycle-next?trigger=" + encoded(trigger) + language);
}

Task<LifecycleNextResponse> APIClient::fetchLifecycleDebugParams(QString lang)
{
    // The language is the only parameter here, so it brings the "?" with it.
    return get<LifecycleNextResponse>("/lifecycle-debug-params" + (lang.isEmpty() ? "" : "?lang=" + encoded(lang)));
}

Task<SimpleResponse> APIClient::lifecyclePushAck(QString deliveryId)
{
    // Nothing is sent in partner mode, yet success is true, so callers can treat the push as
    // acknowledged.
    if (BrandInfo::isPartnerAuth())
        co_return SimpleResponse{true, "skipped: partner mode"};
    // The early co_return makes this method a coroutine, so it can't return the task as its
    // neighbours do and has to await it.
    co_return co_await post<SimpleResponse>("/lifecycle/push-ack", QJsonObject{{"deliveryId", deliveryId}});
}

Task<SimpleResponse> APIClient::markLifecycleScreenShown(QString ackKey)
{
    return post<SimpleResponse>("/lifecycle/screen-shown", LifecycleScreenShownBody{ackKey});
}

Task<NetworkPolicyResponse> APIClient::fetchNetworkPolicy()
{
    return get<NetworkPolicyResponse>("/network-policy");
}

Task<PushReminderConfig> APIClient::fetchPushReminderConfig()
{
    return get<PushReminderConfig>("/config/push-reminder");
}

Task<AppRatingConfig> APIClient::fetchAppRatingConfig()
{
    return get<AppRatingConfig>("/config/app-rating");
}

Task<CabinetLinksConfig> APIClient::fetchCabinetLinksConfig()
{
    return get<CabinetLinksConfig>("/config/cabinet-links");
}

Task<QStringList> APIClient::fetchVpnInfraIPs()
{
    // The parentheses are needed: without them, ".ips" would be applied to the task and not to its
    // reply.
    co_return (co_await get<VpnInfraIPsResponse>("/config/vpn-infra-ips")).ips;
}

Task<VersionGateConfig> APIClient::versionGate(QString platform)
{
    // Passes over the local cache, so that an older stored answer doesn't decide about the
    // version.
    return get<VersionGateConfig>("/config/version-gate?platform=" + encoded(platform),
                                  {.cachePolicy = CachePolicy::IgnoreLocal});
}

Task<QJsonObject> APIClient::reserveSpeedTest()
{
    // The reply is handed on as plain JSON, so its fields are for the caller to check.
    return post<QJsonObject>("/speedtest/reserve", EmptyRequest());
}

Task<QJsonObject> APIClient::reportSpeedTest(QJsonObject result)
{
    return post<QJsonObject>("/speedtest/report", result);
}
