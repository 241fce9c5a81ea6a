#pragma once

#include "Platform/network/Network.h"

/// The network as plans, memories and reports name it.
class NetworkInfo {
public:
    static NetworkInfo &shared();
    NetworkInfo();

    /// "wifi", "cellular", "wired", "other", or "none" when nothing leads out.
    static QString kind(const NetworkPath &path);
    /// Of this moment.
    static QString kind();
    /// The same, but where that is "other" or "none", the last of the three real kinds that was seen.
    QString lastingKind() const;
    /// What the memories of entries call a kind: "mobile" or "wifi".
    static QString memoryLabel(const QString &kind) { return kind == "cellular" ? "mobile" : "wifi"; }

    /// "net", "expensive" and "constrained"; the second adds "other_vpn".
    static QJsonObject facts();
    static QJsonObject connectFacts();

    /// The device of our own tunnel while it has one.
    QString ownDevice;
    /// The tunnel devices that are up and not ours.
    static QSet<QString> otherVPNInterfaceNames();
    /// Whether traffic to the internet leaves through one of them. A company's network beside ours doesn't count.
    static bool isOtherVPNInTheWay();

private:
    std::optional<QString> lastReal_;
    Observation path_;
};
