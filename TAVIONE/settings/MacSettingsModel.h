#pragma once

#include "Platform/values/Observation.h"
#include "TAVIONE/settings/SettingsPage.h"

/// The tabs of the settings, and which of them shows: the one that was asked for, else the general one.
class MacSettingsModel : public QObject {
    Q_OBJECT
    QML_ELEMENT
    Q_PROPERTY(QList<SettingsPage> tabs READ tabs NOTIFY tabsChanged)
    Q_PROPERTY(QString selectedTab READ selectedTab WRITE select NOTIFY changed)

public:
    MacSettingsModel();

    static QList<SettingsPage> tabs();
    QString selectedTab() const { return selected_; }
    void select(const QString &tab);

Q_SIGNALS:
    void changed();
    /// Emitted when the tabs' texts change. It is separate from changed() because it rebuilds the tab bar.
    void tabsChanged();

private:
    QString selected_;
    Observation request_;
    Observation language_;
};
