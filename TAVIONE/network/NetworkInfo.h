#pragma once

#include "Platform/network/Network.h"

/// The network as plans, memories and reports name it.
class NetworkInfo {
public:
    static NetworkInfo &shared();
    NetworkInfo();

    /// "wifi", "cellular", "wired", "other", or "none" when nothing leads out.
    static QString kind(const NetworkPath &path);
    /// The kind of the current network.
    static QString kind();
    /// The kind of the current network; in place of "other" or "none", the last real kind that was seen, if any.
    QString lastingKind() const;
    /// What the memories of entries call a kind: "mobile" or "wifi".
    static QString memoryLabel(const QString &kind) { return kind == "cellular" ? "mobile" : "wifi"; }

    /// Describe the network for reports: "net", "expensive" and "constrained". connectFacts() adds "other_vpn".
    static QJsonObject facts();
    static QJsonObject connectFacts();

    /// The device of our own tunnel while it has one.
    QString ownDevice;
    /// The tunnel devices that are up and not ours.
    static QSet<QString> otherVPNInterfaceNames();
    /// Whether traffic to the internet leaves through another VPN than those known. A company's network beside ours
    /// doesn't count.
    static bool isOtherVPNInTheWay(const QSet<QString> &known = {});

private:
    std::optional<QString> lastReal_;
    Observation path_;
};
