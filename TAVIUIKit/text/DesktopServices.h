#pragma once

#include <QQuickItem>

/// What components ask of the desktop by themselves: LinkText opens, CopyButton copies, and a Sheet looks how large a
/// window of its own can be. Screens go through their models.
class DesktopServices : public QObject {
    Q_OBJECT
    QML_ELEMENT
    QML_SINGLETON

public:
    Q_INVOKABLE static void open(const QString &link);
    Q_INVOKABLE static void openPrivately(const QString &link);
    Q_INVOKABLE static void copy(const QString &text);
    /// What the item's screen has for a window, less its frame.
    Q_INVOKABLE static QSize roomFor(const QQuickItem *item);
};
