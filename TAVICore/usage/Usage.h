#pragma once

class JsonFields;

/// How much the person has used the tunnel.
struct VPNUsageStats {
    std::optional<bool> success;
    std::optional<qint64> totalTimeSeconds;
    std::optional<qint64> todayTimeSeconds;
    /// Decimal numbers in texts.
    std::optional<QString> totalVolumeBytes;
    std::optional<QString> todayVolumeBytes;
    std::optional<qint64> bytesReceived;
    std::optional<qint64> bytesSent;
    std::optional<qint64> totalConnections;
    std::optional<QDateTime> lastConnectedAt;
    std::optional<QDateTime> periodStart;
    std::optional<QDateTime> periodEnd;

    /// "1.50 KB"; "0 B" for what is no number.
    static QString formatBytes(const std::optional<QString> &bytes);
    QString todayVolumeFormatted() const { return formatBytes(todayVolumeBytes); }
    QString totalVolumeFormatted() const { return formatBytes(totalVolumeBytes); }

    void fields(JsonFields &json);
};

/// How much the owner of a configuration token has used it.
struct ConfigOwnerSubscriptionResponse {
    std::optional<QString> ownerEmail;
    std::optional<qint64> totalTimeSeconds;
    std::optional<qint64> todayTimeSeconds;
    std::optional<QString> totalVolumeBytes;
    std::optional<QString> todayVolumeBytes;

    void fields(JsonFields &json);
};

struct VPNDailyUsage {
    QString date;
    qint64 rxBytes = 0;
    qint64 txBytes = 0;
    qint64 totalBytes = 0;
    qint64 vpnSeconds = 0;

    void fields(JsonFields &json);
};

struct VPNDailyUsageResponse {
    QList<VPNDailyUsage> series;

    void fields(JsonFields &json);
};
