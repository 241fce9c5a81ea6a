/*
 * Reads a push message into typed fields and maps its category to a text, a symbol and a colour.
 * The three lists are indexed by the category's value, so a new category needs an entry at the
 * same place in each.
 */
#include "TAVICore/notifications/PushNotificationPayload.h"

#include "Platform/json/Json.h"
#include "Platform/values/EnumTexts.h"

const QStringList &textsOf(NotificationCategory)
{
    static const QStringList texts{"GENERAL", "VPN", "UPDATE", "PROMOTION"};
    return texts;
}

QString iconOf(NotificationCategory category)
{
    return std::array{"bell.fill", "network", "arrow.down.circle.fill", "gift.fill"}[size_t(category)];
}

QString colorOf(NotificationCategory category)
{
    return std::array{"blue", "green", "orange", "purple"}[size_t(category)];
}

JSON_FIELDS(NotificationAction, id, title, deepLink, url, isDestructive)

void PushNotificationPayload::fields(JsonFields &json)
{
    json.lenient(NAMED(title, body, campaignId, deepLink, imageUrl, category, badge));
}

PushNotificationPayload PushNotificationPayload::from(const QJsonObject &userInfo)
{
    return decode<PushNotificationPayload>(printJson(userInfo));
}

NotificationCategory PushNotificationPayload::notificationCategory() const
{
    // An absent category is looked up as empty text; one that matches no entry, such as "NEWS",
    // becomes general.
    return fromText<NotificationCategory>(category.value_or("")).value_or(NotificationCategory::general);
}
