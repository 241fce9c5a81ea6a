#pragma once

/// The service refused a configuration, because the account has too many devices.
struct DeviceLimitBlock {
    qint64 limit = 0;
    qint64 current = 0;
    /// Tells one refusal from the next, so that each is shown.
    QUuid id = QUuid::createUuid();

    bool operator==(const DeviceLimitBlock &) const = default;
};
