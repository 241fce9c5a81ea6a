#pragma once

struct VPNEntriesCredentials;
struct VPNEntry;

/// A tunnel configuration in the form of a link, taken apart; nothing in here is percent-encoded.
///
///     trusttunnel://user:password@host:443?sni=name&entry=3#label
struct ConfigLink {
    using Item = std::pair<QString, QString>;

    QString user;
    QString password;
    /// In the letter case of the link; an IPv6 address without its brackets.
    QString host;
    std::optional<quint16> port;
    QList<Item> query;
    QString label;

    /// Nothing for another scheme than "trusttunnel" and "tt", and for a host or a port that can't be one.
    static std::optional<ConfigLink> parse(const QString &text);
    QString text() const;

    /// That of the first item of this name.
    std::optional<QString> value(const QString &name) const;

    /// The text of a link with another user and password, or without any; the rest stays as it is written.
    static QString withCredentials(const QString &text, const QString &user, const QString &password);

    bool operator==(const ConfigLink &) const = default;
};

/// The link that raises a tunnel on an entry, over these of its addresses ("192.0.2.1:443,192.0.2.2:443"). `version` is
/// the item that tells from which version of the block the entry comes. Nothing when the entry's name is no host.
std::optional<QString> entryLink(const VPNEntry &entry, const QString &addresses, bool h3,
                                 const VPNEntriesCredentials &credentials, const ConfigLink::Item &version);

/// Whether a configuration begins like a link.
bool isConfigLink(const QString &config);
/// A link that is not the service account's.
bool isPersonalConfig(const QString &config);
/// The first such link in a list that the service serves, one configuration a line.
std::optional<QString> firstConfigLine(const QString &list);

/// The node that a link, or a document of the engine, names.
std::optional<QString> configHost(const QString &config);
/// The same for all configurations of one node, whatever their credentials and options.
QString configHash(const QString &config);

/// A text with an escape that is none stays as it is.
QString percentDecoded(const QString &text);
