#pragma once

class JsonFields;

/// A public service that tells the asker's address and its place.
struct GeoProvider {
    /// Where the values stand in its answer: keys joined by dots, and nothing for what it doesn't tell.
    struct ParsingMap {
        QString ipPath;
        std::optional<QString> countryCodePath;
        std::optional<QString> countryNamePath;
        std::optional<QString> cityPath;
        std::optional<QString> regionPath;
        std::optional<QString> ispPath;
        std::optional<QString> asnPath;
        std::optional<QString> ipv6Path;

        bool operator==(const ParsingMap &) const = default;
        void fields(JsonFields &json);
    };

    QString id;
    QString name;
    QString urlTemplate;
    ParsingMap parsing;
    /// The lowest is asked first.
    qint64 priority = 0;
    bool isEnabled = true;

    bool operator==(const GeoProvider &) const = default;
    void fields(JsonFields &json);

    /// The application says that the person has agreed to what is sent. Until then nobody is asked.
    static void allow();
    /// Three kinds of service, each enabled when that is so, and the deployment's setting "WidgetGeoHosts" names a host
    /// for it.
    static QList<GeoProvider> bundled();
    static bool isAnyEnabled();
};
