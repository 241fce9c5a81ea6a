#pragma once

#include "Platform/values/Observation.h"

#include <QtQml/qqmlregistration.h>

/// What panel and main window say of the connection: its state, its place, its time and its trouble.
class ConnectionModel : public QObject {
    Q_OBJECT
    QML_ELEMENT
    Q_PROPERTY(Look look READ look NOTIFY changed)
    Q_PROPERTY(bool isOnRelay READ isOnRelay NOTIFY changed)
    /// `statusText` stands on the card, `statusTitle` in the row below the addresses.
    Q_PROPERTY(QString statusText READ statusText NOTIFY changed)
    Q_PROPERTY(QString statusTitle READ statusTitle NOTIFY changed)
    /// How long the tunnel has been up; empty while it isn't.
    Q_PROPERTY(QString time READ time NOTIFY changed)
    Q_PROPERTY(QString connectedLocationLabel READ connectedLocationLabel NOTIFY changed)
    Q_PROPERTY(QString locationFlag READ locationFlag NOTIFY changed)
    Q_PROPERTY(QString locationName READ locationName NOTIFY changed)
    Q_PROPERTY(bool isPermissionDenied READ isPermissionDenied NOTIFY changed)
    Q_PROPERTY(bool lacksExtension READ lacksExtension NOTIFY changed)
    /// The error's message, detail and button label are empty unless the status is an error.
    Q_PROPERTY(QString errorMessage READ errorMessage NOTIFY changed)
    Q_PROPERTY(QString errorDetail READ errorDetail NOTIFY changed)
    Q_PROPERTY(QString errorAction READ errorAction NOTIFY changed)
    /// Whether the view is on screen. Changes are signalled only then.
    Q_PROPERTY(bool shown READ isShown WRITE setShown NOTIFY changed)

public:
    enum class Look { Off, Busy, On, Failed };
    Q_ENUM(Look)

    ConnectionModel();

    Look look() const;
    bool isOnRelay() const;
    QString statusText() const;
    QString statusTitle() const;
    QString time() const;
    QString connectedLocationLabel() const;
    QString locationFlag() const;
    QString locationName() const;
    bool isPermissionDenied() const;
    bool lacksExtension() const;
    QString errorMessage() const;
    QString errorDetail() const;
    QString errorAction() const;
    bool isShown() const { return isShown_; }
    void setShown(bool shown);

    Q_INVOKABLE static void toggle();
    Q_INVOKABLE static void chooseLocation();
    Q_INVOKABLE static void mendError();

Q_SIGNALS:
    void changed();

private:
    void refresh();

    bool isShown_ = false;
    std::vector<Observation> observations_;
};
