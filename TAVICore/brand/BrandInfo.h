#pragma once

#include "TAVICore/brand/BrandConfig.h"

struct Request;

/// The brand as requests to the service need it.
struct BrandInfo {
    static QString apiBaseURL() { return BrandConfig::current().apiBaseURL; }
    static QString apiHost();
    /// "https://" and the host alone, unless the brand says otherwise.
    static QString apiOrigin();
    static QStringList apiFallbackHosts() { return BrandConfig::current().apiFallbackHosts; }
    static QString appBundleID() { return BrandConfig::current().appBundleID; }
    static bool isPartnerAuth() { return BrandConfig::current().authMode == BrandAuthMode::partnerToken; }
    static bool telemetryEnabled() { return BrandConfig::current().telemetryEnabled; }

    /// Sets "X-App-Bundle", by which the service tells brands apart.
    static void stampAppBundle(Request &request);
};
