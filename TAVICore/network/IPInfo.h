#pragma once

class JsonFields;

/// What the service says of the address from which it was asked.
struct IPInfoProxyResponse {
    bool success = false;
    std::optional<QString> ip;
    std::optional<QString> country;
    std::optional<QString> countryCode;
    std::optional<QString> city;
    std::optional<QString> isp;
    std::optional<double> lat;
    std::optional<double> lon;

    void fields(JsonFields &json);
};

/// A public address and the place where it seems to be. Also stored.
struct IPInfoResponse {
    std::optional<QString> query;
    std::optional<QString> country;
    std::optional<QString> countryCode;
    std::optional<QString> city;
    std::optional<double> lat;
    std::optional<double> lon;

    /// For the person; "---" stands for no public address.
    QString ip() const;
    QString location() const;

    bool operator==(const IPInfoResponse &) const = default;
    void fields(JsonFields &json);
};
