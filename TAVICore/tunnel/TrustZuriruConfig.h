#pragma once

class QJsonObject;

/// One configuration of the tunnel engine: read from a link or from JSON, adjusted by whoever starts the tunnel, and
/// written as the engine's document.
struct TrustZuriruConfig {
    enum class LogLevel { error, warn, info, debug, trace };
    /// Everything but the exclusions goes through the tunnel, or these alone.
    enum class VpnMode { general, selective };
    enum class UpstreamProtocol { http2, http3 };

    /// Where a configuration names no port.
    static constexpr quint16 defaultPort = 8444;

    struct EndpointConfig {
        /// The server's name in TLS.
        QString hostname;
        /// Each a host and a port; see HostAndPort.
        QStringList addresses;
        bool hasIpv6 = false;
        QString username;
        QString password;
        QString clientRandom;
        bool skipVerification = false;
        QString certificate;
        UpstreamProtocol upstreamProtocol = UpstreamProtocol::http2;
        std::optional<UpstreamProtocol> upstreamFallbackProtocol;
        bool antiDpi = true;

        bool operator==(const EndpointConfig &) const = default;
    };
    struct TunConfig {
        QStringList includedRoutes = {"0.0.0.0/0", "::/0"};
        QStringList excludedRoutes;
        int mtuSize = 1420;

        bool operator==(const TunConfig &) const = default;
    };

    LogLevel logLevel = LogLevel::info;
    VpnMode vpnMode = VpnMode::general;
    bool killSwitchEnabled = false;
    bool postQuantumGroupEnabled = false;
    QStringList exclusions;
    QStringList dnsUpstreams;
    QStringList dnsFallbackUpstreams;
    /// Whole lines that go into the document as they are, and only along with fallback upstreams.
    QString dnsFilterRulesToml;
    EndpointConfig endpoint;
    TunConfig tun;

    bool operator==(const TrustZuriruConfig &) const = default;

    static std::optional<TrustZuriruConfig> parse(const QString &uri);
    /// Nothing without a server name or an address.
    static std::optional<TrustZuriruConfig> parse(const QJsonObject &json);
    /// The document for the engine: TomlWriter.cpp
    QString tomlString() const;

    /// The level that the service wishes.
    static LogLevel policyLogLevel();
    static bool isUsableDNSUpstream(const QString &upstream);
    /// The first four usable ones of a list with commas.
    static QStringList parseDNSList(const QString &list);

    // Links that name an entry of the stored block are kept without credentials and DNS servers: EntryLinks.cpp
    static std::optional<qint64> entryNumber(const QString &uri);
    /// These three leave all other texts as they are, and a link with a user keeps its own.
    static QString strippingEntryCredentials(const QString &uri);
    static QString addingEntryCredentials(const QString &uri, const QString &username, const QString &password);
    static QString addingStoredEntryCredentials(const QString &uri);

    struct EntryDNS {
        QStringList dns;
        QStringList fallback;
        bool operator==(const EntryDNS &) const = default;
    };
    static std::optional<EntryDNS> storedEntryDNS();
    /// Keeps the DNS servers of a link that names no entry for those that do. True when they have changed.
    static bool storeEntryDNS(const QString &uri);
    static void forgetEntryDNS();
};

const QStringList &textsOf(TrustZuriruConfig::LogLevel);
const QStringList &textsOf(TrustZuriruConfig::VpnMode);
const QStringList &textsOf(TrustZuriruConfig::UpstreamProtocol);
