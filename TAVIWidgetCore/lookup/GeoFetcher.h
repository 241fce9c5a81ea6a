#pragma once

#include "TAVIWidgetCore/lookup/GeoProvider.h"
#include "TAVIWidgetCore/lookup/GeoResult.h"
#include "TAVIWidgetCore/lookup/TaviInfraConfig.h"

/// Why a lookup gave nothing, for the log.
struct GeoError : std::runtime_error {
    explicit GeoError(const QString &text) : runtime_error(text.toStdString()) {}
};

/// Looks up where the internet sees this device at this moment.
struct GeoFetcher {
    /// Asks one provider after the other, each time on new connections, until one answers. One of our own servers
    /// is named as `servers` has it. Throws GeoError.
    static Task<GeoResult> fetch(QList<GeoProvider> providers = GeoProvider::bundled(),
                                 QList<TaviInfraEntry> servers = TaviInfraConfig::entries());
};
