#pragma once

/// A tunnel configuration as the service gave it.
struct ServedConfig {
    QString config;
    /// The location that the service named for it.
    std::optional<QString> servedGroup;
};

/// Why a connect's fetch of the configuration failed.
struct ConfigFetchFailure {
    QString error;
    /// "hop1" while the service is asked, "hop2" while the list that it named is fetched.
    std::optional<QString> step;

    QJsonObject fields() const
    {
        return {{"configFetch", "failed"}, {"configFetchError", error}, {"configFetchStep", step.value_or("unknown")}};
    }
};
