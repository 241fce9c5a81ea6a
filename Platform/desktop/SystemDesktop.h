#pragma once

#include "Platform/desktop/Desktop.h"

/// The desktop of the running session. Its look comes from the settings portal, which all desktops share.
class SystemDesktop : public QObject, public Desktop {
    Q_OBJECT
public:
    SystemDesktop();

    bool knowsBrowser() const override;
    void copy(const QString &text) override;

protected:
    bool openChecked(const QUrl &url) override;

private:
    void readFocus();
    void readFocusSoon();
    Q_SLOT void readSettings();

    Timer nextLook_;
};
