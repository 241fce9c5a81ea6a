#pragma once

#include "TAVICore/configurations/ConfigType.h"

class SubscriptionStore;

struct VPNProtocol {
    QString id;
    QString name;
};

/// A row in the list of configurations.
struct VPNConfig {
    QString id;
    QString name;
    /// The line below the name.
    QString serverType;
    QList<VPNProtocol> protocols;
    /// Further lines that describe it.
    QStringList features;
    ConfigType configType = ConfigType::subscription;
    bool isDeletable = false;

    /// The account's own source, each imported one, and one row for all that was pasted.
    static QList<VPNConfig> rowsOf(SubscriptionStore &store);
};
