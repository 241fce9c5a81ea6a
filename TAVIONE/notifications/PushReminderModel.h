#pragma once

#include "Platform/tasks/TaskOwner.h"

#include <QtQml/qqmlregistration.h>

/// The reminder of notifications that are switched off. PushPermissionGate says when it shows.
class PushReminderModel : public QObject {
    Q_OBJECT
    QML_ELEMENT
    /// The reminder's text; empty until it has come from the service.
    Q_PROPERTY(QString bodyText MEMBER bodyText_ NOTIFY changed)
    Q_PROPERTY(bool canOpenSettings READ canOpenSettings CONSTANT)

public:
    PushReminderModel();

    static bool canOpenSettings();
    Q_INVOKABLE static void openSettings();
    Q_INVOKABLE static void remindLater();

Q_SIGNALS:
    void changed();

private:
    QString bodyText_;
    TaskOwner tasks_;
};
