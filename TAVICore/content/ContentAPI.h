#pragma once

#include "Platform/tasks/Task.h"
#include "TAVICore/api/Replies.h"
#include "TAVICore/content/HomeContent.h"
#include "TAVICore/content/LifecycleScreens.h"
#include "TAVICore/content/RemoteConfig.h"

/// What the service gives the application to show, and its remote configuration.
namespace api {

Task<MobileCardsResponse> fetchCards(QString lang);
Task<LegalDocumentsResponse> fetchLegalDocuments();

Task<LifecycleScreensResponse> fetchLifecycleScreens(QString lang);
Task<LifecycleNextResponse> fetchLifecycleNext(QString trigger, QString lang = {});
Task<LifecycleNextResponse> fetchLifecycleDebugParams(QString lang = {});
Task<SimpleResponse> lifecyclePushAck(QString deliveryId);
Task<SimpleResponse> markLifecycleScreenShown(QString ackKey);

Task<SDKConfigResponse> fetchSDKConfig();
Task<CabinetLinksConfig> fetchCabinetLinksConfig();
Task<VersionGateConfig> versionGate(QString platform);

} // namespace api
