#pragma once

class JsonFields;

// What goes past the tunnel: whole zones, sites of the service's catalogue, and domains that the person typed.

struct BypassSettings {
    bool enabled = true;
    /// Ids of BypassZone and BypassSite.
    QStringList zones;
    QStringList sites;
    QStringList domains;
    /// The ones of `domains` that are switched off, yet kept.
    QStringList domainsOff;
    /// False after reading from a service that doesn't know `domainsOff`.
    bool hasDomainsOffField = false;

    /// What counts until the person or the service says otherwise.
    static BypassSettings defaultSettings() { return {.zones = {"ru", "рф"}}; }

    bool operator==(const BypassSettings &) const = default;
    void fields(JsonFields &json);
};

struct BypassSettingsSaveResult {
    std::optional<BypassSettings> data;
    /// What the service refused to store.
    QStringList rejected;

    void fields(JsonFields &json);
};

struct BypassZone {
    QString id;
    /// By language.
    QMap<QString, QString> label;
    QStringList tlds;

    QString localizedLabel(const QString &language) const;
    void fields(JsonFields &json);
};

struct BypassSite {
    QString id;
    /// By language.
    QMap<QString, QString> name;
    /// The main one first.
    QStringList domains;
    /// An address, or a path on the service's own host.
    std::optional<QString> iconUrl;
    std::optional<qint64> order;

    QString localizedName(const QString &language) const;
    QString mainDomain() const { return domains.value(0, id); }

    bool operator==(const BypassSite &) const = default;
    void fields(JsonFields &json);
};

struct BypassCatalog {
    QList<BypassZone> zones;
    QList<BypassSite> sites;

    void fields(JsonFields &json);
};
