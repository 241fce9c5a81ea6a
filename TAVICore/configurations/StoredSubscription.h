#pragma once

class JsonFields;

/// A source of tunnel configurations: an address, and the links that it last gave.
struct StoredSubscription {
    QString id;
    QString name;
    QString url;
    /// The account's own source, which the person can't remove.
    bool isProtected = false;
    bool enabled = true;
    QDateTime lastUpdated;
    QStringList configStrings;
    /// Stands in for the account's own until that is known.
    std::optional<bool> isBundled;

    bool operator==(const StoredSubscription &) const = default;
    void fields(JsonFields &json);
};
