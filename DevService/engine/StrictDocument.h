#pragma once

#include "Platform/time/Clock.h"
#include "Platform/tunnel/EnginePlugin.h"

/// What the stand-in engine needs of its TOML document.
struct StrictDocument {
    /// Strictly: a key that is missing, unknown or of another type, and a value that no engine could use, throw
    /// std::runtime_error, whose text names the key or the line but never a value.
    static StrictDocument read(const QString &text);

    EnginePlugin::LogLevel logLevel{};
    QString hostname;
    /// Literal, each with its port.
    QStringList addresses;
    Seconds healthCheckTimeout{};
    QString username;
    QString password;
    bool skipVerification = false;
    /// In PEM; where there is one, it alone is trusted.
    QString certificate;

    /// All but the remote address, which is the one of the addresses that answers.
    NetworkSettings network;

    struct Filter {
        QStringList offCodes;
        QStringList adsAllowedOn;
        QStringList trackersAllowedOn;
    };
    /// Only resolvers that have a fallback filter.
    std::optional<Filter> filter;
};
