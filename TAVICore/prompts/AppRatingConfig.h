#pragma once

class JsonFields;

struct VpnRatingThresholds {
    qint64 connectionsCount = 5;

    bool operator==(const VpnRatingThresholds &) const = default;
    void fields(JsonFields &json);
};

struct VpnRatingConfig {
    VpnRatingThresholds thresholds;

    bool operator==(const VpnRatingConfig &) const = default;
    void fields(JsonFields &json);
};

struct VelmoraRatingThresholds {
    qint64 messagesSentCount = 20;
    qint64 successfulCallsCount = 1;

    bool operator==(const VelmoraRatingThresholds &) const = default;
    void fields(JsonFields &json);
};

struct VelmoraRatingConfig {
    VelmoraRatingThresholds thresholds;

    bool operator==(const VelmoraRatingConfig &) const = default;
    void fields(JsonFields &json);
};

/// When the person is asked to rate an application. The values here hold until the service sends others.
struct AppRatingConfig {
    bool enabled = true;
    qint64 daysSinceInstall = 7;
    qint64 minIntervalDays = 90;
    /// How long nobody is asked after something went wrong.
    qint64 negativeContextBlackoutMinutes = 30;
    VpnRatingConfig taviVpn;
    VelmoraRatingConfig velmora;
    std::optional<QString> directReviewUrlIosVpn;
    std::optional<QString> directReviewUrlMacOsVpn;
    std::optional<QString> directReviewUrlIosVelmora;

    bool operator==(const AppRatingConfig &) const = default;
    void fields(JsonFields &json);
};
