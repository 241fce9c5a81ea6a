#pragma once

class QJsonObject;

/// The file in which a deployment lays settings of its own over the brand's.
struct DeployedSettings {
    static QString path();
    /// Empty where there is no such file. One that can't be used is logged with the reason, and counts as empty.
    static QJsonObject read();
};
