#pragma once

#include "TAVICore/content/LifecycleScreens.h"

/// A screen that the service has sent to be shown now, and what is filled into its texts.
struct LifecyclePresentation {
    QString id;
    LifecycleScreen screen;
    QMap<QString, QString> params;
    std::optional<int> campaignId;
    std::optional<QString> ackKey;

    /// Compares everything but the content of the screen.
    bool operator==(const LifecyclePresentation &other) const
    {
        return std::tie(id, params, campaignId, ackKey)
            == std::tie(other.id, other.params, other.campaignId, other.ackKey);
    }
};
