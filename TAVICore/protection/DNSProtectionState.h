#pragma once

#include "TAVICore/protection/DNSProtectionCategory.h"

// The person's DNS protection, as the service keeps it, and the changes that are sent to it.

/// How much of each category was blocked.
struct DNSProtectionCounts : ByDNSProtectionCategory<qint64> {
    void fields(JsonFields &json);
};

/// The categories that are counted and switched by country; the maps are by country code.
struct DNSProtectionCountryCounts {
    QMap<QString, qint64> ads;
    QMap<QString, qint64> trackers;

    qint64 value(DNSProtectionCategory category, const QString &country) const;
    bool isEmpty() const;
    /// Takes those counts of the other that are larger.
    void raiseTo(const DNSProtectionCountryCounts &other);

    bool operator==(const DNSProtectionCountryCounts &) const = default;
    void fields(JsonFields &json);
};

struct DNSProtectionCountryRules {
    QMap<QString, bool> ads;
    QMap<QString, bool> trackers;

    /// Whether the category is filtered for a country; it is unless switched off.
    bool blocks(DNSProtectionCategory category, const QString &country) const;

    bool operator==(const DNSProtectionCountryRules &) const = default;
    void fields(JsonFields &json);
};

struct DNSProtectionDay {
    /// "2025-03-01"
    QString date;
    DNSProtectionCounts counts;
    std::optional<DNSProtectionCountryCounts> byCountry;

    /// The larger of each count, without countries.
    DNSProtectionDay maxed(const DNSProtectionDay &other) const;

    bool operator==(const DNSProtectionDay &) const = default;
    void fields(JsonFields &json);
};

struct DNSProtectionCountryDay {
    QString date;
    DNSProtectionCountryCounts counts;

    bool operator==(const DNSProtectionCountryDay &) const = default;
    void fields(JsonFields &json);
};

struct DNSProtectionByCountry {
    DNSProtectionCountryCounts today;
    QList<DNSProtectionCountryDay> days;
    DNSProtectionCountryCounts total;

    bool operator==(const DNSProtectionByCountry &) const = default;
    void fields(JsonFields &json);
};

struct DNSProtectionCountry {
    QString code;
    QString name;

    bool operator==(const DNSProtectionCountry &) const = default;
    void fields(JsonFields &json);
};

/// A site that is exempt from filtering.
struct DNSProtectionException {
    QString domain;
    /// For the person.
    QString display;
    bool mixedScripts = false;
    bool ads = true;
    bool trackers = true;
    std::optional<QString> addedAt;
    std::optional<QString> source;

    bool operator==(const DNSProtectionException &) const = default;
    void fields(JsonFields &json);
};

struct DNSProtectionMode {
    bool enabled = false;
    bool chosen = false;

    bool operator==(const DNSProtectionMode &) const = default;
    void fields(JsonFields &json);
};

/// The switch of a category; the one for adults came first.
struct DNSProtectionAdult {
    bool enabled = false;
    bool chosen = false;
    bool active = false;

    bool operator==(const DNSProtectionAdult &) const = default;
    void fields(JsonFields &json);
};

struct DNSProtectionState {
    bool available = false;
    DNSProtectionMode ads;
    DNSProtectionMode trackers;
    QString mode;
    QList<DNSProtectionDay> days;
    DNSProtectionCounts today;
    DNSProtectionCounts total;
    // Older services lack these.
    std::optional<DNSProtectionAdult> adult;
    std::optional<DNSProtectionAdult> fraud;
    std::optional<DNSProtectionAdult> malware;
    std::optional<DNSProtectionAdult> mining;
    std::optional<DNSProtectionAdult> newDomains;
    std::optional<QList<DNSProtectionCountry>> countryList;
    std::optional<DNSProtectionCountryRules> countries;
    std::optional<QList<DNSProtectionException>> exceptions;
    std::optional<qint64> exceptionsLimit;
    std::optional<QList<DNSProtectionCode>> codes;
    std::optional<DNSProtectionByCountry> byCountry;
    std::optional<QString> settingsUpdatedAt;

    DNSProtectionAdult adultState() const { return adult.value_or(DNSProtectionAdult()); }
    /// Whether the service switches by country, and so sends what the tunnel's rules are made of.
    bool hasV2() const { return countryList && !countryList->isEmpty(); }
    /// The switch of a category, if the service has it.
    std::optional<DNSProtectionAdult> kind(DNSProtectionCategory category) const;
    /// Whether the category filters now.
    bool isActive(DNSProtectionCategory category) const;

    bool operator==(const DNSProtectionState &) const = default;
    void fields(JsonFields &json);
};

/// Which days of statistics the service took.
struct DNSProtectionStatsAck {
    qint64 accepted = 0;
    qint64 skipped = 0;

    void fields(JsonFields &json);
};

/// One change that the person made: a category switched, or a country of it.
struct DNSProtectionChange {
    /// The device's day, "2025-03-01".
    QString today;
    ByDNSProtectionCategory<std::optional<bool>> kinds;
    /// By category, then by country code.
    std::optional<QMap<QString, QMap<QString, bool>>> countries;

    void fields(JsonFields &json);
};

struct DNSProtectionExceptionBody {
    QString domain;
    bool ads = true;
    bool trackers = true;
    std::optional<QString> source;
    QString today;

    void fields(JsonFields &json);
};

/// Removes one exception, or all.
struct DNSProtectionExceptionDeleteBody {
    std::optional<QString> domain;
    std::optional<bool> all;
    QString today;

    void fields(JsonFields &json);
};
