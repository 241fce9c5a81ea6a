#pragma once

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
