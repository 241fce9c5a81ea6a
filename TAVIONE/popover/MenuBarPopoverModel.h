#pragma once

#include "Platform/tasks/TaskOwner.h"
#include "Platform/values/Observation.h"

#include <QtQml/qqmlregistration.h>

/// The frame of panel and main window: who is signed in, what each opening sets going, and the ways on from there.
class MenuBarPopoverModel : public QObject {
    Q_OBJECT
    QML_ELEMENT
    /// While nobody is signed in, the panel waits for a silent sign-in; if that fails, another window takes over.
    Q_PROPERTY(bool isSignedIn READ isSignedIn NOTIFY changed)
    Q_PROPERTY(QString accountLabel READ accountLabel NOTIFY changed)
    Q_PROPERTY(bool shown READ isShown WRITE setShown NOTIFY changed)

public:
    MenuBarPopoverModel();

    static bool isSignedIn();
    static QString accountLabel();
    bool isShown() const { return isShown_; }
    void setShown(bool shown);

    Q_INVOKABLE static void openSettings();
    Q_INVOKABLE static void openProtectionSettings();
    Q_INVOKABLE static void openMainWindow();
    Q_INVOKABLE static void quit();

Q_SIGNALS:
    void changed();

private:
    void followAccount();
    void keepFresh();

    bool isShown_ = false;
    Observation account_;
    Observation language_;
    /// Owns the tasks that run only while the view is on screen.
    TaskOwner visit_;
};
