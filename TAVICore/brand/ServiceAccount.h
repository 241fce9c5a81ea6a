#pragma once

/// The service's own account, on which the service channel runs where the service is blocked. It belongs to
/// a deployment's settings: "ServiceAccount", its "user:password", and "ServiceAccountMarkers", the texts that
/// give its configurations away. Without them there is no service channel.
struct ServiceAccount {
    static QString credential();
    static QStringList markers();
};

/// Whether a tunnel configuration, in whatever form, is the service account's and not a person's.
bool isServiceAccountConfig(const QString &config);
