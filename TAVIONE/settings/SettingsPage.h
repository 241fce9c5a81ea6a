#pragma once

#include <QUrl>
#include <QtQml/qqmlregistration.h>

/// A screen of the settings, as its tab or its row names it.
struct SettingsPage {
    Q_GADGET
    QML_VALUE_TYPE(settingsPage)
    Q_PROPERTY(QString value MEMBER value CONSTANT)
    Q_PROPERTY(QString text MEMBER text CONSTANT)
    Q_PROPERTY(QString symbol MEMBER symbol CONSTANT)
    Q_PROPERTY(QUrl source MEMBER source CONSTANT)

public:
    /// The page's name in links and stored requests.
    QString value;
    QString text;
    QString symbol;
    QUrl source;
};
