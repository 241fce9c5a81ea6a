#pragma once

#include "Platform/time/Clock.h"
#include "Platform/values/Observation.h"

/// Sees to it that the application never runs unseen. Without a tray a window opens, and the last window that
/// closes ends it.
class Presence : public QObject {
public:
    /// How long a tray may take to come, at login, or to come back.
    static constexpr auto trayPatience = 3s;
    /// How long one that comes late at login may take before the last window ends the program.
    static constexpr auto lateTrayPatience = 30s;

    Presence();

    /// Shows the application and follows the links, for when the program is started again or with links.
    static void open(const QStringList &links = {});

private:
    static void showIfUnseen();
    void endIfUnseen();

    const Seconds startedAt_ = Clock::shared().uptime();
    Seconds trayGoneAt_ = startedAt_;
    Observation tray_, question_;
    Timer waitingForTray_, end_;
};
