#pragma once

#include <optional>

class QJsonObject;

/// The file in which a deployment lays settings of its own over the brand's.
struct DeployedSettings {
    static QString path();
    /// Nothing where there is no such file. One that can't be used is logged with the reason, and counts as none.
    static std::optional<QJsonObject> read();
};
