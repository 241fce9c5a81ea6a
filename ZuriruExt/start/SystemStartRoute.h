#pragma once

/// A short memory for the starts that come on demand, without the application: it moves such a start to another
/// address of its entry, or to a relay, when the configured one keeps dropping, is blocked, or did worse last time.
struct SystemStartRoute {
    struct Decision {
        /// The link to start with.
        QString config;
        /// The address in use, for confirm(); nothing for a start that isn't remembered.
        std::optional<QString> address;
        /// "cellular_blocked", "relay_drops", "addr_drops" or "remembered", when the link was changed.
        std::optional<QString> routeReason;
    };

    /// "wifi", which a cable counts as, or "cellular"; empty for any other network.
    static QString networkKind();
    static Decision choose(const QString &config, bool appStarted, const QString &network);

    /// How long a tunnel must stay up before its address is confirmed.
    static constexpr std::chrono::seconds confirmationDelay{30};
    static void confirm(const QString &address, double startedAt);
};
