#pragma once

struct TrustZuriruConfig;

/// The engine's document in a VPN profile's configuration, which the application writes and the extension reads. Any
/// program of the person's can have the profile printed, so a document is kept without the entries' user and password,
/// and with its entry's number beside it. Other credentials stay in it.
struct ProfileDocument {
    using Configuration = QMap<QString, QString>;

    ProfileDocument(TrustZuriruConfig config, std::optional<qint64> entryNumber);

    void storeIn(Configuration &configuration) const;
    static void removeFrom(Configuration &configuration);
    /// Whether its credentials lie in the keychain.
    static bool isOnEntry(const Configuration &configuration);
    /// What stands under "config", with an entry's credentials filled in where the keychain gives them.
    static std::optional<QString> readFrom(const Configuration &configuration);
    /// Whether that is an entry's `document`, for which the keychain gave none.
    static bool lacksCredentials(const Configuration &configuration, const QString &document);

    QString text;
    /// Present when the credentials were left out; empty for a link that had them without naming an entry.
    std::optional<QString> entry;
};
