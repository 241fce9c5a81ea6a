/*
 * Fetches the reminder's text from the gate and passes the person's choice back to it. The text
 * arrives later through changed(), and tasks_ ties the fetch to the model's life.
 */
#include "TAVIONE/notifications/PushReminderModel.h"

#include "TAVICore/prompts/PushPermissionGate.h"

PushReminderModel::PushReminderModel()
{
    tasks_.start([this]() -> Task<> {
        bodyText_ = co_await PushPermissionGate::shared().currentBodyText();
        Q_EMIT changed();
    });
}

bool PushReminderModel::canOpenSettings()
{
    return Notifications::shared().canOpenSettings();
}

void PushReminderModel::openSettings()
{
    PushPermissionGate::shared().userTappedOpenSettings();
    Notifications::shared().openSettings();
}

void PushReminderModel::remindLater()
{
    PushPermissionGate::shared().userTappedRemindLater();
}
