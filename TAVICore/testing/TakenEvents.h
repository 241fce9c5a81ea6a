#pragma once

#include "TAVICore/events/PendingEvents.h"

/// What the tunnel has left for the application.
inline QList<QMap<QString, QString>> takenEvents()
{
    QList<QMap<QString, QString>> taken;
    takePendingClientEvents([&](const auto &events) { taken = events; });
    return taken;
}
