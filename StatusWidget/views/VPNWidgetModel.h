#pragma once

#include "Platform/tasks/TaskOwner.h"

#include <QColor>
#include <QtQml/qqmlregistration.h>

class VPNTimeline;

/// Posted when the person asks the widget for the application.
struct ApplicationWanted {};

/// What the widget says in each of its sizes, and what its buttons do. It speaks the application's language.
class VPNWidgetModel : public QObject {
    Q_OBJECT
    QML_ELEMENT
    Q_PROPERTY(QString statusText MEMBER statusText_ NOTIFY changed)
    Q_PROPERTY(QColor statusColor MEMBER statusColor_ NOTIFY changed)
    /// Up, or on its way up.
    Q_PROPERTY(bool isActive MEMBER isActive_ NOTIFY changed)
    Q_PROPERTY(bool isLookingUp READ isLookingUp NOTIFY changed)
    /// Whether there is a service to ask for the address, and the person has agreed to that.
    Q_PROPERTY(bool canLookUp READ canLookUp NOTIFY changed)
    /// There is no address, none is on its way, and a refresh could bring one.
    Q_PROPERTY(bool offersRefresh READ offersRefresh NOTIFY changed)
    Q_PROPERTY(bool hasFailed READ hasFailed NOTIFY changed)
    Q_PROPERTY(QString flag MEMBER flag_ NOTIFY changed)
    /// The location that the tunnel is up on, if it has a name.
    Q_PROPERTY(QString appliedName MEMBER appliedName_ NOTIFY changed)
    /// What the lookup says; all are empty without one. The place in three lengths.
    Q_PROPERTY(QString address MEMBER address_ NOTIFY changed)
    Q_PROPERTY(QString isp MEMBER isp_ NOTIFY changed)
    Q_PROPERTY(QString countryCode MEMBER countryCode_ NOTIFY changed)
    Q_PROPERTY(QString shortLocation MEMBER shortLocation_ NOTIFY changed)
    Q_PROPERTY(QString locationLine MEMBER locationLine_ NOTIFY changed)
    Q_PROPERTY(QString brandTitle READ brandTitle CONSTANT)
    Q_PROPERTY(QString buttonText READ buttonText NOTIFY changed)
    Q_PROPERTY(QString buttonSymbol READ buttonSymbol NOTIFY changed)

public:
    VPNWidgetModel();

    bool isLookingUp() const;
    static bool canLookUp();
    bool offersRefresh() const;
    /// The widget's own "Connect" has ended without a tunnel.
    bool hasFailed() const { return startFailed_ && !isActive_; }
    QString brandTitle() const;
    QString buttonText() const;
    QString buttonSymbol() const;

    /// Asks for what the button says.
    Q_INVOKABLE void press();
    Q_INVOKABLE void refresh();
    Q_INVOKABLE void openApplication();

Q_SIGNALS:
    void changed();

private:
    void update();
    void readStatus();
    void readPlace();
    Task<> switchOn();

    VPNTimeline &timeline_;
    QString statusText_;
    QColor statusColor_;
    bool isActive_ = false;
    bool startFailed_ = false;
    QString flag_;
    QString appliedName_;
    QString address_;
    QString isp_;
    QString countryCode_;
    QString shortLocation_;
    QString locationLine_;
    TaskOwner start_;
    TaskOwner tasks_;
};
