#pragma once

struct VPNEndpoint;

/// The service's own account, on which the service channel runs where the service is blocked. It belongs to
/// a deployment's settings: "ServiceAccount", its "user:password"; "ServiceAccountMarkers", the texts that
/// give its configurations away; and "ServiceEndpoints", the servers that carry it, each a "domain" and a "port".
/// Without them there is no service channel.
struct ServiceAccount {
    static QString credential();
    static QStringList markers();
    /// Which generation of the account's credentials a text carries, for reports: "k1" has the first marker, "k2" the
    /// same with "-2" behind it, and "k3" the second.
    static std::optional<QString> generationTag(const QString &config);
    static bool exists();
    /// "ServiceAddress": where the channel finds the service until a network policy says so.
    static std::optional<QString> backendAddress();
};

/// Whether a tunnel configuration, in whatever form, is the service account's and not a person's.
bool isServiceAccountConfig(const QString &config);

QList<VPNEndpoint> builtInServiceEndpoints();
QString serviceChannelConfig(const VPNEndpoint &endpoint);
/// The configuration of the first endpoint; empty without an account.
QString builtInServiceChannelConfig();
