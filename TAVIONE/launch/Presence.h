#pragma once

#include "Platform/time/Clock.h"
#include "Platform/values/Observation.h"

/// Sees to it that the application never runs unseen. Without a tray a window opens, and whoever closes the last one
/// ends it. One that closes by itself gives way to the main window.
class Presence : public QObject {
public:
    /// How long a tray may take to come, at login, or to come back.
    static constexpr auto trayPatience = 3s;

    Presence();

    /// Shows the application and follows the links, for when the program is started again or with links.
    static void open(const QStringList &links = {});

private:
    void windowClosed();
    static void showIfUnseen();

    bool closedByPerson_ = false;
    Observation tray_;
    Timer waitingForTray_;
};
