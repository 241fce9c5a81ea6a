/*
 * Holds the data that a connection diagnosis exchanges with the service. DiagnosticTargets comes
 * in and says what to probe, DiagnosticsPayload goes out with the results, and DiagnosticsResponse
 * answers it. VpnFailureReport is sent separately, for a single failure. The structs are plain
 * values that check nothing; fields() is where each one meets its JSON.
 */
#pragma once

class JsonFields;

// One entry of either list in DiagnosticTargets. A ProbeV2 can name it again by its targetId.
struct DiagnosticTarget {
    QString targetId;
    QString host;
    // 0 until a value was read; the type itself sets no limit to the range.
    qint64 port = 0;
    std::optional<QString> sni;
    std::optional<QString> location;

    void fields(JsonFields &json);
};

/// Something to load from a node.
struct DiagnosticDataProbe {
    QString host;
    qint64 port = 0;
    std::optional<QString> sni;
    std::optional<QString> path;
    std::optional<qint64> bytes;

    void fields(JsonFields &json);
};

/// What the service wants a connection diagnosis to probe.
struct DiagnosticTargets {
    std::optional<qint64> ttlSec;
    // No value and an empty list are different things here, so test for the value before going
    // through the entries.
    std::optional<QList<DiagnosticTarget>> locations;
    /// Well-known hosts, for comparison.
    std::optional<QList<DiagnosticTarget>> publicTargets;
    std::optional<DiagnosticDataProbe> dataProbe;

    // publicTargets goes by the key "public" in JSON.
    void fields(JsonFields &json);
};

/// The report of a connection diagnosis. Only written.
struct DiagnosticsPayload {
    struct Net {
        /// "none", "wifi", "cellular", "wired" or "other".
        QString type;
        std::optional<QString> radio;
        bool expensive = false;
        bool constrained = false;
        bool ipv6 = false;
        bool proxyConfigured = false;
        std::optional<QString> appBuild;
        std::optional<QString> language;
        std::optional<QString> publicIP;
        std::optional<QString> geoCountry;
        std::optional<QString> geoCity;
        std::optional<QStringList> localIPs;
        std::optional<QString> screen;
        /// How the targets of the service were obtained.
        std::optional<QString> v2Targets;

        void fields(JsonFields &json);
    };
    struct Zuriru {
        QString state;
        std::optional<QString> lastError;
        QString node;
        std::optional<bool> onServiceChannel;
        std::optional<QString> nodeSource;

        void fields(JsonFields &json);
    };
    /// A step that every diagnosis takes.
    struct Probe {
        QString name;
        // Always has a value and starts as a failure, unlike the one in ProbeV2.
        bool ok = false;
        qint64 ms = 0;
        std::optional<QString> error;
        std::optional<bool> skipped;

        void fields(JsonFields &json);
    };
    /// A probe of one of the service's targets.
    struct ProbeV2 {
        QString id;
        QString group;
        std::optional<QString> targetId;
        // Three states: passed, failed, or no result given.
        std::optional<bool> ok;
        qint64 ms = 0;
        std::optional<bool> skipped;
        std::optional<qint64> bytes;
        std::optional<QString> error;

        bool operator==(const ProbeV2 &) const = default;
        void fields(JsonFields &json);
    };

    QString deviceId;
    QString appVersion;
    QString osVersion;
    QString model;
    QString platform;
    // Held by value like zuriru, so the report has both parts even when nobody filled them in.
    Net net;
    Zuriru zuriru;
    // Kept apart from probesV2 because the entries have different members, though both lists leave
    // under the key "probes".
    QList<Probe> probes;
    // Text, like finishedAt, so whoever fills in the report settles the format.
    QString startedAt;
    QString finishedAt;
    std::optional<QString> userReason;
    std::optional<QString> userComment;
    // Has no key of its own: fields() appends these entries to those of probes.
    QList<ProbeV2> probesV2;

    void fields(JsonFields &json);
};

struct DiagnosticsResponse {
    // Stays false unless the reply says otherwise.
    bool success = false;
    std::optional<QString> code;

    void fields(JsonFields &json);
};

/// A connection that failed.
struct VpnFailureReport {
    // The one member that always has a value; the others can be left open where nothing is known.
    QString type;
    std::optional<QString> reason;
    std::optional<QString> errorCode;
    std::optional<QString> protocol;
    std::optional<QString> serverRegion;
    std::optional<QString> osVersion;
    std::optional<QString> appVersion;
    std::optional<qint64> subscriptionId;

    void fields(JsonFields &json);
};
