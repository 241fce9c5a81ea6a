#pragma once

#include "Platform/values/Observation.h"
#include "TAVIONE/settings/SettingsPage.h"

/// The switches of the general tab, the sheets that its rows open, and its links.
class GeneralSettingsModel : public QObject {
    Q_OBJECT
    QML_ELEMENT
    Q_PROPERTY(bool autoConnect READ autoConnect WRITE setAutoConnect NOTIFY changed)
    /// Auto-connect can be switched on only with the start at login, but can always be switched off.
    Q_PROPERTY(bool canChangeAutoConnect READ canChangeAutoConnect NOTIFY changed)
    Q_PROPERTY(bool autoReconnect READ autoReconnect WRITE setAutoReconnect NOTIFY changed)
    Q_PROPERTY(bool startAtLogin READ startAtLogin WRITE setStartAtLogin NOTIFY changed)
    /// `sheets` are the pages to read or choose from, `tools` those that do something.
    Q_PROPERTY(QList<SettingsPage> sheets READ sheets NOTIFY sheetsChanged)
    Q_PROPERTY(QList<SettingsPage> tools READ tools NOTIFY sheetsChanged)
    /// Each link is empty where the brand has none.
    Q_PROPERTY(QString helpLink READ helpLink CONSTANT)
    Q_PROPERTY(QString channelLink READ channelLink CONSTANT)
    Q_PROPERTY(QString protocolName READ protocolName CONSTANT)

public:
    GeneralSettingsModel();

    static bool autoConnect();
    static bool canChangeAutoConnect() { return startAtLogin() || autoConnect(); }
    static bool autoReconnect();
    static bool startAtLogin();
    void setAutoConnect(bool on);
    void setAutoReconnect(bool on);
    void setStartAtLogin(bool on);

    static QList<SettingsPage> sheets();
    static QList<SettingsPage> tools();
    static QString helpLink();
    static QString channelLink();
    static QString protocolName();

    Q_INVOKABLE void showWelcomeGuide() const;

Q_SIGNALS:
    void changed();
    void sheetsChanged();

private:
    Observation autoReconnect_;
    Observation language_;
};
