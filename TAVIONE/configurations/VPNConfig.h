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
    /// Further lines that describe the configuration.
    QStringList features;
    ConfigType configType = ConfigType::subscription;
    bool isDeletable = false;

    /// Pasted links have no address to connect with.
    bool canBeChosen() const { return configType != ConfigType::thirdParty; }

    /// Makes a row for the account's own source, one for each imported source, and one for all that was pasted.
    static QList<VPNConfig> rowsOf(SubscriptionStore &store);
};
