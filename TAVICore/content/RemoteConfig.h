#pragma once

class JsonFields;

// Small documents with which the service shapes the application.

struct LegalDocumentsResponse {
    bool success = false;
    // Markup for the body of a page.
    std::optional<QString> privacyPolicy;
    std::optional<QString> termsOfService;
    std::optional<QString> licenseAgreement;

    void fields(JsonFields &json);
};

/// Which links to the account's pages are shown, and how they are called.
struct CabinetLinksConfig {
    std::optional<bool> web;
    std::optional<bool> telegram;
    // By language.
    QMap<QString, QString> webLabels;
    QMap<QString, QString> telegramLabels;
    // For the other languages.
    std::optional<QString> webLabel;
    std::optional<QString> telegramLabel;
    std::optional<QString> telegramUrl;

    /// The caption of the link to the web, or else to the messenger.
    std::optional<QString> label(bool web, const QString &languageCode) const;

    bool operator==(const CabinetLinksConfig &) const = default;
    /// Only read.
    void fields(JsonFields &json);
};

/// Which versions of the program the service still accepts.
struct VersionGateConfig {
    std::optional<QString> minVersion;
    /// "soft" asks for an update, "hard" demands it.
    QString policy;
    std::optional<bool> allowDismiss;
    std::optional<QString> message;
    std::optional<QString> storeUrl;
    std::optional<QString> latestVersion;
    std::optional<QString> latestVersionDirect;
    std::optional<QString> latestMinOs;
    std::optional<QString> latestMinOsDirect;
    std::optional<QStringList> latestUnavailableTerritories;
    std::optional<bool> promptEachEntry;

    void fields(JsonFields &json);
};

struct VpnInfraIPsResponse {
    QStringList ips;

    void fields(JsonFields &json);
};

struct SDKProviderConfig {
    bool enabled = false;
    QString appId;
    std::optional<QString> clientToken;
    std::optional<QString> displayName;

    void fields(JsonFields &json);
};

struct SDKConfig {
    std::optional<SDKProviderConfig> facebook;
    std::optional<SDKProviderConfig> tiktok;
    std::optional<SDKProviderConfig> snapchat;

    void fields(JsonFields &json);
};

/// Settings of advertising platforms. Nothing here acts on them.
struct SDKConfigResponse {
    bool success = false;
    SDKConfig config;

    void fields(JsonFields &json);
};
