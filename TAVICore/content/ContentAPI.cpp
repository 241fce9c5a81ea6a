#include "TAVICore/content/ContentAPI.h"

#include "TAVICore/api/Requests.h"
#include "TAVICore/brand/BrandInfo.h"
#include "TAVICore/language/LocalizationManager.h"

Task<MobileCardsResponse> api::fetchCards(QString lang)
{
    return get<MobileCardsResponse>("/cards?lang=" + encoded(lang), {.cachePolicy = CachePolicy::IgnoreAll});
}

Task<LegalDocumentsResponse> api::fetchLegalDocuments()
{
    const auto code = LocalizationManager::shared().apiLanguageCode();
    const auto language = code.section('-', 0, 0, QString::SectionSkipEmpty);
    return get<LegalDocumentsResponse>("/legal?lang=" + (language.isEmpty() ? "en" : language));
}

Task<LifecycleScreensResponse> api::fetchLifecycleScreens(QString lang)
{
    return get<LifecycleScreensResponse>("/lifecycle-screens?lang=" + encoded(lang));
}

Task<LifecycleNextResponse> api::fetchLifecycleNext(QString trigger, QString lang)
{
    const QString language = lang.isEmpty() ? "" : "&lang=" + encoded(lang);
    return get<LifecycleNextResponse>("/lifecycle-next?trigger=" + encoded(trigger) + language);
}

Task<LifecycleNextResponse> api::fetchLifecycleDebugParams(QString lang)
{
    return get<LifecycleNextResponse>("/lifecycle-debug-params" + (lang.isEmpty() ? "" : "?lang=" + encoded(lang)));
}

Task<SimpleResponse> api::lifecyclePushAck(QString deliveryId)
{
    if (BrandInfo::isPartnerAuth())
        co_return SimpleResponse{true, "skipped: partner mode"};
    co_return co_await post<SimpleResponse>("/lifecycle/push-ack", QJsonObject{{"deliveryId", deliveryId}});
}

Task<SimpleResponse> api::markLifecycleScreenShown(QString ackKey)
{
    return post<SimpleResponse>("/lifecycle/screen-shown", LifecycleScreenShownBody{ackKey});
}

Task<SDKConfigResponse> api::fetchSDKConfig()
{
    return get<SDKConfigResponse>("/sdk-config");
}

Task<CabinetLinksConfig> api::fetchCabinetLinksConfig()
{
    return get<CabinetLinksConfig>("/config/cabinet-links");
}

Task<VersionGateConfig> api::versionGate(QString platform)
{
    return get<VersionGateConfig>("/config/version-gate?platform=" + encoded(platform),
                                  {.cachePolicy = CachePolicy::IgnoreLocal});
}
