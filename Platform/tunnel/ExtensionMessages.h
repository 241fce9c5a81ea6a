#pragma once

// What the VPN service and its extension say to each other: one JSON text a line, on the extension's standard
// input and output.

#include "Platform/vpn/VPNMessages.h"

/// A program's start, stop, sendMessage or traffic, as the service hands it on.
struct ExtensionOrder {
    VPNRequest request;
    /// The profile to start; only a start has one.
    VPNSettings profile;
    /// The number that the answer repeats; only sendMessage and traffic have one.
    int question = 0;

    void fields(JsonFields &json);
};

/// A change of the tunnel's state, or the answer to a question. Every start is followed by one "disconnected",
/// whose answer holds the last byte counts.
struct ExtensionReport {
    std::optional<TunnelState> state;
    int question = 0;
    VPNAnswer answer;

    void fields(JsonFields &json);
};
