#pragma once

#include "Platform/values/Observation.h"

#include <QtQml/qqmlregistration.h>

/// Which version this is, whether there is a newer one, and where its small print and its support are found.
class AboutSettingsModel : public QObject {
    Q_OBJECT
    QML_ELEMENT
    /// "Version 2.4.0 (318)"
    Q_PROPERTY(QString versionText READ versionText NOTIFY changed)
    Q_PROPERTY(bool canCheckForUpdates READ canCheckForUpdates NOTIFY changed)

public:
    AboutSettingsModel();

    static QString versionText();
    static bool canCheckForUpdates();
    Q_INVOKABLE static void checkForUpdates();
    Q_INVOKABLE void openPrivacyPolicy() const;
    Q_INVOKABLE void openTermsOfService() const;
    Q_INVOKABLE void openSupport() const;

Q_SIGNALS:
    void changed();

private:
    Observation language_, updater_;
};
