#pragma once

#include "Platform/process/EndSignals.h"
#include "VPNService/LogoutWatch.h"
#include "VPNService/VPNService.h"

#include <QDBusConnection>
#include <QDBusVirtualObject>

/// The VPN service as the session's programs meet it: on the bus, with real extensions, until the session ends.
class BusService : public QDBusVirtualObject {
    Q_OBJECT
public:
    explicit BusService(std::function<Task<bool>(PermissionRequest)> askPermission);

    /// False when another has the name, or there is no bus.
    bool takeName();

    QString introspect(const QString &) const override { return {}; }
    bool handleMessage(const QDBusMessage &message, const QDBusConnection &) override;

private Q_SLOTS:
    void end();

private:
    void answer(const QDBusMessage &call);
    void emitSignal(const char *name, const QVariantList &arguments = {});

    QDBusConnection bus_ = QDBusConnection::sessionBus();
    VPNService service_;
    EndSignals signals_{[this] { end(); }};
    LogoutWatch logout_{[this] { end(); }};
    TaskOwner tasks_;
};
