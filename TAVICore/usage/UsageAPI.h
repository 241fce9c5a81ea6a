#pragma once

#include "Platform/tasks/Task.h"
#include "TAVICore/usage/Usage.h"

/// What the person has used, and how fast it goes.
namespace api {

Task<VPNUsageStats> fetchVPNUsageStats();
Task<QList<VPNDailyUsage>> fetchVPNDailyUsage(int days);
Task<ConfigOwnerSubscriptionResponse> fetchSubscriptionByConfigToken(QString configToken);
Task<QJsonObject> reserveSpeedTest();
Task<QJsonObject> reportSpeedTest(QJsonObject result);

} // namespace api
