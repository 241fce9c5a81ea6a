/*
 * Pairs each prompt configuration with its path and hands back the task that `get` makes.
 */
#include "TAVICore/prompts/PromptsAPI.h"

#include "TAVICore/api/Requests.h"

Task<PushReminderConfig> api::fetchPushReminderConfig()
{
    return get<PushReminderConfig>("/config/push-reminder");
}

Task<AppRatingConfig> api::fetchAppRatingConfig()
{
    return get<AppRatingConfig>("/config/app-rating");
}
