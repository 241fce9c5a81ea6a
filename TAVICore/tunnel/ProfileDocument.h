#pragma once

struct TrustZuriruConfig;

/// The engine's document in a VPN profile's configuration, which the application writes and the extension reads. Any
/// program of the person's can have the profile printed, so an entry's document is kept without the entries' user and
/// password, and with the entry's number beside it.
struct ProfileDocument {
    using Configuration = QMap<QString, QString>;

    ProfileDocument(TrustZuriruConfig config, std::optional<qint64> entry);

    void storeIn(Configuration &configuration) const;
    static void removeFrom(Configuration &configuration);
    /// What stands under "config", with an entry's credentials filled in where the keychain gives them.
    static std::optional<QString> readFrom(const Configuration &configuration);
    static bool lacksCredentials(const QString &document);

    QString text;
    std::optional<qint64> entry;
};
