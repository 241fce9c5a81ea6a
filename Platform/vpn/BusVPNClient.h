#pragma once

#include "Platform/time/Clock.h"
#include "Platform/vpn/VPNClient.h"

#include <QDBusConnection>
#include <QDBusServiceWatcher>

/// The VPN service's client on the session bus, which starts the service for a call. It also has one started
/// again that has ended, so that an armed tunnel comes back.
class BusVPNClient : public QObject, public VPNClient {
    Q_OBJECT
public:
    explicit BusVPNClient(const QDBusConnection &bus = QDBusConnection::sessionBus());

protected:
    void send(const VPNRequest &request, Promise<VPNAnswer> answer) override;

private Q_SLOTS:
    void noteChange(const QString &state);
    void noteEnding() { isEnding_ = true; }

private:
    void noteEnd();

    QDBusConnection bus_;
    QString name_;
    QDBusServiceWatcher owner_;
    bool isEnding_ = false;
    Timer revival_;
};
