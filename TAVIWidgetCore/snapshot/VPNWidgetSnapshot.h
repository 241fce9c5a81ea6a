#pragma once

#include "TAVIWidgetCore/lookup/GeoResult.h"

/// What the widget shows, in a file of the app group. The application makes the file for a signed-in person and
/// removes it at the sign-out; both replace it, and the last one wins.
struct VPNWidgetSnapshot {
    bool isVPNConnected = false;
    std::optional<GeoResult> geo;
    QDateTime fetchedAt;
    /// The application is connecting, whatever the tunnel does meanwhile. Only the application says so, and repeats it.
    bool isConnecting = false;

    /// The place holds only for the way on which it was looked up: through the tunnel, or past it.
    std::optional<GeoResult> geoWhile(bool isConnected) const
    {
        return isConnected == isVPNConnected ? geo : std::nullopt;
    }

    /// Nothing for a file that is missing or damaged.
    static std::optional<VPNWidgetSnapshot> load();
    /// A damaged file too.
    static bool exists();
    void save() const;
    static void clear();

    bool operator==(const VPNWidgetSnapshot &) const = default;
    void fields(JsonFields &json);
};
