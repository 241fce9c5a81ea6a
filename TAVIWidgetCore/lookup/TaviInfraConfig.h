#pragma once

#include "Platform/tasks/Task.h"

class JsonFields;

/// One of the service's own servers, as the widget names it.
struct TaviInfraEntry {
    QString ip;
    std::optional<QString> countryCode;
    std::optional<QString> country;
    std::optional<QString> city;
    /// The network that runs it.
    std::optional<QString> label;

    bool operator==(const TaviInfraEntry &) const = default;
    void fields(JsonFields &json);
};

/// The service's own servers, by which a lookup recognises the tunnel's end: those of the deployment's setting
/// "InfraServers", and over them those that the service names. The application fetches these; the widget only reads.
struct TaviInfraConfig {
    /// One for each address.
    static QList<TaviInfraEntry> entries();

    /// Once a day. Neither throws; a failure leaves what is known.
    static Task<> refreshIfNeeded();
    static Task<> refreshNow();
};
