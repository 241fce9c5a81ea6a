#pragma once

#include "Platform/time/Clock.h"
#include "Platform/values/Observation.h"
#include "TAVIONE/connection/VPNStatus.h"

#include <QMenu>
#include <QSystemTrayIcon>

/// The application's icon in the tray, a shield that shows the state of the connection. A click opens the
/// panel, or the menu where the desktop lets only that open at a click.
class MenuBarIcon {
public:
    MenuBarIcon();

    /// The one that all windows show: "connecting" until the tunnel has carried something of the person's.
    static VPNStatus shownStatus();
    static QString symbolFor(const VPNStatus &status);
    static QImage pictureFor(const VPNStatus &status, int size);

private:
    void draw();
    void fillMenu();

    QMenu menu_;
    QSystemTrayIcon icon_;
    /// By symbol. The tray keeps something of every new icon that it is given.
    QHash<QString, QIcon> icons_;
    std::array<Timer, 2> reminders_;
    Observation status_;
    Observation language_;
    Timer idle_;
    Seconds clickedAt_{};
    Timer startEnd_;
};
