#pragma once

#include <QDBusConnection>

/// The build's VPN service, under a bus name of its own and with this process's environment, which one that the
/// bus starts would not see. Programs that are started afterwards find it. It is started again when it dies, and
/// ends with this object. One that has the name already does as well.
class OwnVPNService {
public:
    /// Returns when it can be called.
    OwnVPNService(const QString &name, const QStringList &options, const QDBusConnection &bus);
    ~OwnVPNService() { end(); }

    qint64 processId() const { return process_.processId(); }
    /// Ends the service as the end of the desktop session does.
    void end();

private:
    QProcess process_;
};
