#pragma once

#include "TAVIWidgetCore/lookup/GeoResult.h"

/// What the widget shows, in a file of the app group. The application makes the file for a signed-in person and
/// removes it at the sign-out; both replace it, and the last one wins.
struct VPNWidgetSnapshot {
    bool isVPNConnected = false;
    std::optional<GeoResult> geo;
    QDateTime fetchedAt;
    bool isConnecting = false;

    /// Nothing for a file that is missing or damaged.
    static std::optional<VPNWidgetSnapshot> load();
    /// A damaged file too.
    static bool exists();
    void save() const;
    static void clear();

    bool operator==(const VPNWidgetSnapshot &) const = default;
    void fields(JsonFields &json);
};
