/*
 * Names the fields that JSON carries for the rating settings; the thresholds of each application
 * sit one object deeper, under "taviVpn" or "velmora".
 */
#include "TAVICore/prompts/AppRatingConfig.h"

#include "Platform/json/Json.h"

JSON_FIELDS(VpnRatingThresholds, connectionsCount)
JSON_FIELDS(VpnRatingConfig, thresholds)
JSON_FIELDS(VelmoraRatingThresholds, messagesSentCount, successfulCallsCount)
JSON_FIELDS(VelmoraRatingConfig, thresholds)
JSON_FIELDS(AppRatingConfig, enabled, daysSinceInstall, minIntervalDays, negativeContextBlackoutMinutes, taviVpn,
            velmora, directReviewUrlIosVpn, directReviewUrlMacOsVpn, directReviewUrlIosVelmora)
