#pragma once

/// A public service that tells the asker's address and its place.
struct GeoProvider {
    /// Where the values stand in its answer: keys joined by dots, and empty for what it doesn't tell.
    struct ParsingMap {
        QString ipPath;
        QString countryCodePath;
        QString countryNamePath;
        QString cityPath;
        QString regionPath;
        QString ispPath;
        QString asnPath;
        QString ipv6Path;
    };

    QString id;
    QString urlTemplate;
    ParsingMap parsing;
    /// The lowest is asked first.
    int priority = 0;
    bool isEnabled = true;

    /// Three kinds of service, each enabled when the deployment's setting "WidgetGeoHosts" names a host for it.
    static QList<GeoProvider> bundled();
    /// Whether the deployment names any of them.
    static bool isAnyEnabled();
};
