#pragma once

/// Whether the desktop starts this program at login: its entry in the person's autostart folder, which they can
/// switch off or remove in the desktop's own settings too. In a trial the switch is only remembered.
class LoginItem {
public:
    static LoginItem &shared();
    LoginItem();
    explicit LoginItem(QString folder) : folder_(std::move(folder)) {}

    bool isEnabled() const;
    /// False when the entry can't be written or removed. The desktop's settings list it by the name.
    bool setEnabled(bool enabled, const QString &name = QCoreApplication::applicationName());

    QString path() const;

private:
    QString folder_;
};
