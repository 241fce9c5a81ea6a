#pragma once

#include "Platform/values/Observation.h"

#include <QtQml/qqmlregistration.h>

/// The update of the configurations and the repair of the connection, as the general tab offers them and tells their
/// ends.
class MaintenanceModel : public QObject {
    Q_OBJECT
    QML_ELEMENT
    Q_PROPERTY(bool isUpdatingServers READ isUpdatingServers NOTIFY changed)
    Q_PROPERTY(QString serverUpdateMessage MEMBER serverUpdateMessage_ NOTIFY changed)
    Q_PROPERTY(bool isRepairing READ isRepairing NOTIFY changed)
    Q_PROPERTY(bool showRepairConfirm MEMBER showRepairConfirm_ NOTIFY changed)
    Q_PROPERTY(QString repairAlert MEMBER repairAlert_ NOTIFY changed)
    Q_PROPERTY(bool showRepairProblem MEMBER showRepairProblem_ NOTIFY changed)

public:
    MaintenanceModel();

    static bool isUpdatingServers();
    static bool isRepairing();

    Q_INVOKABLE void updateServers();
    Q_INVOKABLE void runRepair();

Q_SIGNALS:
    void changed();

private:
    QString serverUpdateMessage_;
    bool showRepairConfirm_ = false;
    QString repairAlert_;
    bool showRepairProblem_ = false;
    std::vector<Observation> observations_;
};
