#pragma once

/// "vpn_config.json": what the tunnel raises at its next start, whoever starts it. The application writes it before
/// each connect; tunnel and widget point it away from the service channel.
struct TunnelConfigFile {
    std::optional<QString> config;
    QString protocol;
    /// All that goes through a tunnel of the service account.
    QStringList routes;

    static std::optional<QString> path();
    /// Nothing for a file that is missing, or no object of texts.
    static std::optional<TunnelConfigFile> read();
    /// A link to an entry is written without its credentials, and routes for the service account alone. When it
    /// fails, the old file stays.
    static bool write(const QString &config, const QStringList &routes = {});
    static bool remove();

    /// When the application last wrote it, in seconds since 1970, or 0: that outdates older assignments.
    static double writtenByAppAt();
    static void noteWrittenByApp();
};

/// The configuration in that file; empty when there is none.
QString appGroupZuriruConfig();
