#pragma once

#include "Platform/desktop/Desktop.h"
#include "TAVIONE/connection/VPNStatus.h"

#include <QSystemTrayIcon>

/// The application's icon in the tray, a shield that shows the state of the connection. A click opens the
/// panel. Some desktops have no tray: QSystemTrayIcon::isSystemTrayAvailable().
class MenuBarIcon {
public:
    MenuBarIcon();

    static QString symbolFor(const VPNStatus &status);

private:
    void draw();

    QSystemTrayIcon icon_;
    Observation status_;
    Observation scheme_;
};
