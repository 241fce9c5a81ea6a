#pragma once

#include "TAVICore/connection/VPNAssignment.h"

/// A server that carries the tunnel.
struct VPNEntry {
    qint64 id = 0;
    /// The location that it serves.
    std::optional<QString> group;
    /// Its host name, which is also the server name in TLS.
    QString name;
    qint64 port = 443;
    /// "192.0.2.1:443", "[2001:db8::1]:443", or a host name and a port.
    QStringList addresses;
    bool hasIpv6 = false;
    /// Used only when the person picked its location.
    bool manualOnly = false;
    std::optional<QString> location;
    std::optional<QString> countryCode;
    std::optional<QString> flag;

    QStringList literalAddresses() const;
    bool operator==(const VPNEntry &) const = default;
    void fields(JsonFields &json);
};

/// A server that passes the tunnel on to any entry, for networks where entries are blocked.
struct VPNRelay {
    qint64 id = 0;
    /// Host, colon and port.
    QString addr;

    bool operator==(const VPNRelay &) const = default;
    void fields(JsonFields &json);
};

struct VPNEntriesCredentials {
    QString username;
    QString password;

    void fields(JsonFields &json);
};

/// The lists that depend on the network and change often; each may be sent alone.
struct VPNNetLists {
    std::optional<QList<VPNRelay>> relays;
    std::optional<QList<qint64>> directBlocked;
    std::optional<QMap<QString, QList<qint64>>> directBlockedByNet;
    std::optional<QMap<QString, QList<qint64>>> relayDead;
    std::optional<QList<qint64>> relayDrain;

    void fields(JsonFields &json);
};

/// The entries over which the person's tunnel can run, as the service sends them with a configuration.
struct VPNEntriesBlock {
    /// The version of the block.
    qint64 v = 0;
    /// Without them the block cannot be used.
    std::optional<VPNEntriesCredentials> credentials;
    QList<VPNEntry> entries;
    /// Ids of entries, in the order in which they are to be tried.
    QList<qint64> order;
    std::optional<VPNAssignment> assigned;
    /// Where updates of the block are, and when it was made; carried, never examined.
    QJsonValue updatesPath;
    QJsonValue issuedAt;
    /// Ids of entries that speak HTTP/3 too.
    QList<qint64> quic;

    QList<VPNRelay> relays;
    /// No entry can be reached directly.
    std::optional<bool> relayForced;
    /// Ids of entries that cannot be reached directly: on any network, and by kind of network.
    QList<qint64> directBlocked;
    QMap<QString, QList<qint64>> directBlockedByNet;
    /// By id of a relay, the ids of the entries that it doesn't reach.
    QMap<QString, QList<qint64>> relayDead;
    /// Ids of relays that are being emptied and take new tunnels only for want of others.
    QList<qint64> relayDrain;

    std::optional<VPNEntry> entry(qint64 id) const;
    /// All entries in their order; those that `order` leaves out come last.
    QList<VPNEntry> inOrder() const;
    bool speaksH3(qint64 entryId) const { return quic.contains(entryId); }

    std::optional<VPNRelay> relay(const QString &address) const;
    QList<VPNRelay> relaysForNewConnect() const;
    bool isRelayDead(const VPNRelay &relay, qint64 entryId) const;
    bool isRelayDraining(const VPNRelay &relay) const { return relayDrain.contains(relay.id); }
    bool hasUndrainedRelay(qint64 entryId) const;

    struct DirectBlocked {
        QSet<qint64> ids;
        /// The list that decided.
        std::optional<QString> source;
    };
    /// The kinds of network are "wifi", "cellular", "wired", "other" and "none".
    DirectBlocked directBlockedList(const QString &net) const;
    bool isDirectBlocked(qint64 entryId, const QString &net) const;

    /// Takes the lists that are there, and keeps its own in place of the others.
    void merge(const VPNNetLists &lists);
    /// Takes all lists; one that is absent is empty from now on.
    void replace(const VPNNetLists &lists);

    void fields(JsonFields &json);
};

/// The reply to the question what has changed since a version of the block.
struct VPNEntriesUpdateResponse : VPNNetLists {
    std::optional<bool> success;
    std::optional<bool> unchanged;
    std::optional<qint64> v;
    std::optional<VPNEntriesCredentials> credentials;
    std::optional<QList<VPNEntry>> entries;
    std::optional<QList<qint64>> order;
    std::optional<VPNAssignment> assigned;
    QJsonValue updatesPath;
    QJsonValue issuedAt;
    std::optional<QList<qint64>> quic;
    std::optional<bool> relayForced;
    std::optional<QString> reconnect;
    std::optional<QString> error;

    void fields(JsonFields &json);
};

/// The lists for the network from which the device asks.
struct VPNNetListsResponse : VPNNetLists {
    std::optional<bool> success;
    std::optional<QString> country;

    void fields(JsonFields &json);
};
