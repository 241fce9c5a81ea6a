#pragma once

#include <QtQml/qqmlregistration.h>

/// What a person can do from the panel and the main window. So far: go on to the other windows, and quit.
class MenuBarPopoverModel : public QObject {
    Q_OBJECT
    QML_ELEMENT
public:
    Q_INVOKABLE void openSettings() const;
    Q_INVOKABLE void openMainWindow() const;
    Q_INVOKABLE void quit() const;
};
