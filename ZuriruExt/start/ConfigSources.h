#pragma once

#include "Platform/vpn/TunnelValues.h"

struct VPNSettings;

/// Where a start finds its configuration: in the app group's file, else in the profile, else in the start's options.
struct ConfigSources {
    struct Found {
        QString config;
        QString protocol;
    };
    /// Takes the first source that has one, be it an empty one, and notes which that was. The service channel's
    /// document in the profile serves only the application's own start, which has passed the channel's gate.
    static Found find(const VPNSettings &profile, const TunnelOptions &options, bool isAppStart);

    /// What the record of a start says that found none: "file=missing", "file=bad_json:12"…
    static QString configFileStatus();
};
