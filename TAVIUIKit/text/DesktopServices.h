#pragma once

#include <QtQml/qqmlregistration.h>

/// What components ask of the desktop by themselves: LinkText opens, CopyButton copies. Screens go through their
/// models.
class DesktopServices : public QObject {
    Q_OBJECT
    QML_ELEMENT
    QML_SINGLETON

public:
    Q_INVOKABLE static void open(const QString &link);
    Q_INVOKABLE static void openPrivately(const QString &link);
    Q_INVOKABLE static void copy(const QString &text);
};
