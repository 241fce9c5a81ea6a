#pragma once

class JsonFields;

/// The location on which the service wants this device to be.
struct VPNAssignment {
    std::optional<QString> group;
    std::optional<QString> location;
    std::optional<QString> countryCode;
    std::optional<QString> flag;
    /// Who or what decided it, as the service names it.
    std::optional<QString> assignedBy;

    bool operator==(const VPNAssignment &) const = default;
    void fields(JsonFields &json);
};

/// Told once, when the service has moved the device to another location.
struct VPNLocationChanged {
    std::optional<QString> group;
    std::optional<QString> location;
    std::optional<QString> countryCode;
    std::optional<QString> flag;
    std::optional<QString> reason;

    bool operator==(const VPNLocationChanged &) const = default;
    void fields(JsonFields &json);
};
