#pragma once

class JsonFields;

/// The address under which the internet sees this device, through the tunnel if one is up, and its place. All texts
/// come from strangers.
struct GeoResult {
    /// Whether the address is a VPN's: likely at a hosting company, confirmed when it is one of our servers.
    enum class VPNFlag { unknown, likely, confirmed };

    std::optional<QString> ipv4;
    std::optional<QString> ipv6;
    std::optional<QString> countryCode;
    std::optional<QString> countryName;
    std::optional<QString> city;
    std::optional<QString> region;
    std::optional<QString> isp;
    std::optional<QString> asn;
    VPNFlag vpnFlag = VPNFlag::unknown;
    QDateTime fetchedAt;
    QString providerID;

    /// A white flag for an unknown country.
    QString flagEmoji() const;
    QString primaryIP() const { return ipv4.value_or(ipv6.value_or("—")); }
    /// "Germany · Berlin", or what is known of it.
    QString locationLine() const;

    bool operator==(const GeoResult &) const = default;
    void fields(JsonFields &json);
};

const QStringList &textsOf(GeoResult::VPNFlag);

/// A field for a date as the snapshot's file has them: "2026-12-15T23:00:00Z".
void inWholeSeconds(JsonFields &json, const char *key, QDateTime &date);
