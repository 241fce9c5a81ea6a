#pragma once

#include "Platform/values/Published.h"

#include <QDBusServiceWatcher>

/// Whether the desktop has a tray, on D-Bus or in the older way of X11. At login it may come after the program, and
/// Qt keeps its first answer for ever: make no QSystemTrayIcon before it is there. One that GNOME takes away while the
/// screen is locked or dark still counts as there.
class Tray : public QObject, private QAbstractNativeEventFilter {
    Q_OBJECT
public:
    static Tray &shared();
    Tray();

    Published<bool> isThere;

    /// Where the person last clicked our icon, as the desktop tells it, each in units of its own. Qt drops that.
    static QPoint clickedAt();

private:
    Q_SLOT void look();
    Q_SLOT void screenSaverChanged(bool isActive);
    void answer(bool isSeen);
    bool nativeEventFilter(const QByteArray &type, void *message, qintptr *) override;

    QDBusServiceWatcher watcher_;
    quint32 announcement_;
    quint32 x11Tray_ = 0;
    bool isScreenSaverActive_ = false;
    bool wasSeen_ = false;
};
