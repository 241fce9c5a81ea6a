#pragma once

#include "Platform/tasks/Task.h"
#include "TAVICore/prompts/AppRatingConfig.h"
#include "TAVICore/prompts/PushReminderConfig.h"

/// When the service wants the person to be asked for something.
namespace api {

Task<PushReminderConfig> fetchPushReminderConfig();
Task<AppRatingConfig> fetchAppRatingConfig();

} // namespace api
