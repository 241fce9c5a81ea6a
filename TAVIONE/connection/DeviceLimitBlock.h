#pragma once

/// The service refused a configuration, because the account has too many devices.
struct DeviceLimitBlock {
    qint64 limit = 0;
    qint64 current = 0;
    /// Every refusal is a new one, and is shown anew.
    QUuid id = QUuid::createUuid();

    bool operator==(const DeviceLimitBlock &) const = default;
};
