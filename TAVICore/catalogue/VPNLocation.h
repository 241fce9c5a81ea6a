/*
 * Describes the places that can be chosen and the service's replies about them. These are plain
 * values: each type's fields() carries it to and from JSON, and the comparisons are the compiler's
 * memberwise ones. A list of locations arrives in VPNLocationsResponse, and the answer to a choice
 * in VPNLocationSelectResponse. Optional members keep "not said" apart from false, zero or empty.
 */
#pragma once

class JsonFields;

struct VPNLocationServer {
    qint64 id = 0;
    QString hostname;
    QString protocol;
    qint64 port = 0;

    bool operator==(const VPNLocationServer &) const = default;
    void fields(JsonFields &json);
};

/// A place that the person can choose, as the service describes it and as the application keeps it.
struct VPNLocation {
    // Versions stay text here, by platform; an absent one differs from an empty one.
    struct MinVersion {
        std::optional<QString> ios;
        std::optional<QString> macos;
        std::optional<QString> android;

        bool operator==(const MinVersion &) const = default;
        void fields(JsonFields &json);
    };

    /// What names the location everywhere.
    QString group;
    QString city;
    QString country;
    QString countryCode;
    std::optional<QString> flag;

    std::optional<QString> continent;
    std::optional<QString> continentCode;
    std::optional<QString> continentName;
    std::optional<QString> continentNameLang;
    std::optional<qint64> continentOrder;

    // A location built without these two counts as active and healthy.
    bool isActive = true;
    bool isHealthy = true;
    std::optional<bool> isAssigned;
    std::optional<qint64> latencyMs;
    QStringList protocols;
    QList<qint64> serverIds;
    // Absent is not the same as an empty list; ask has_value() before reading it.
    std::optional<QList<VPNLocationServer>> servers;

    std::optional<bool> isSelectable;
    std::optional<MinVersion> minVersion;
    std::optional<QString> unselectableReason;
    std::optional<bool> unselectableIsNodeState;

    // Texts for the person come with the language they are in.
    std::optional<QString> unselectableText;
    std::optional<QString> unselectableTextLang;
    std::optional<QStringList> badges;
    std::optional<QMap<QString, QString>> badgeTexts;
    std::optional<QString> badgeTextsLang;
    std::optional<QMap<QString, QString>> badgeTextLangs;
    std::optional<QString> state;
    std::optional<QString> stateText;
    std::optional<QString> stateTextLang;

    // A reference into this location: it must not outlive it, and it shows later changes of the
    // group.
    const QString &id() const { return group; }
    QString displayName() const;

    // Compares every member, so two copies of one place that differ only in latencyMs are unequal.
    // To ask whether they are the same place, compare their groups.
    bool operator==(const VPNLocation &) const = default;
    void fields(JsonFields &json);
};

// Until it is read it reports no success and holds no locations, so an untouched value can't pass
// for a good reply.
struct VPNLocationsResponse {
    bool success = false;
    QList<VPNLocation> locations;
    /// Locations that were malformed and left out.
    qint64 droppedLocationCount = 0;
    std::optional<qint64> selectedLocationId;
    std::optional<qint64> defaultLocationId;
    std::optional<QString> selectedGroup;
    std::optional<QString> defaultGroup;
    std::optional<QString> locationsVersion;

    void fields(JsonFields &json);
};

struct VPNLocationBrief {
    QString city;
    QString countryCode;

    void fields(JsonFields &json);
};

// Starts as a failure that asks for no reconnect, with no location.
struct VPNLocationSelectResponse {
    bool success = false;
    std::optional<VPNLocationBrief> location;
    bool needsReconnect = false;

    void fields(JsonFields &json);
};
