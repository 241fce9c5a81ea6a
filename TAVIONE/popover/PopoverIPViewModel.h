#pragma once

#include "Platform/tasks/TaskOwner.h"
#include "Platform/values/Observation.h"
#include "TAVICore/network/IPInfo.h"

#include <QtQml/qqmlregistration.h>

/// The two public addresses in panel and main window: the device's own, and that of the tunnel's exit.
class PopoverIPViewModel : public QObject {
    Q_OBJECT
    QML_ELEMENT
    /// Each address and place is empty while there is nothing to show.
    Q_PROPERTY(QString realIP READ realIP NOTIFY changed)
    Q_PROPERTY(QString realPlace READ realPlace NOTIFY changed)
    Q_PROPERTY(QString vpnIP READ vpnIP NOTIFY changed)
    Q_PROPERTY(QString vpnPlace READ vpnPlace NOTIFY changed)
    Q_PROPERTY(bool isConnected READ isConnected NOTIFY changed)
    /// Whether the view is on screen. The service is asked only then.
    Q_PROPERTY(bool shown READ isShown WRITE setShown NOTIFY changed)

public:
    PopoverIPViewModel();

    QString realIP() const;
    QString realPlace() const;
    QString vpnIP() const;
    QString vpnPlace() const;
    static bool isConnected();
    bool isShown() const { return isShown_; }
    void setShown(bool shown);

Q_SIGNALS:
    void changed();

private:
    void statusChanged();
    Task<> loadIPInfo(bool connected);
    Task<> loadRealIP(bool connected);
    Task<> loadOnceSettled();
    Task<> loadExitIP();
    void showReal(const std::optional<IPInfoResponse> &info);

    std::optional<IPInfoResponse> realIPInfo_;
    std::optional<IPInfoResponse> vpnIPInfo_;
    bool isShown_ = false;
    Observation status_;
    Observation cache_;
    Observation language_;
    /// The running lookups. A change of status cancels them, since their answers would describe the old route.
    TaskOwner loads_;
};
