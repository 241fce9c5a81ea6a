#include "TAVICore/prompts/PushReminderConfig.h"

#include "Platform/json/Json.h"

JSON_FIELDS(PushReminderEscalation, afterDismissCount, intervalHoursAfterEscalation)
JSON_FIELDS(PushReminderConfig, enabled, minIntervalHours, escalation, showOnColdStart, showOnForegroundReturn, texts)
