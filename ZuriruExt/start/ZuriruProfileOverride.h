#pragma once

#include <QMutex>

/// Shows the engine the document of the present start as the profile's "config", whatever was saved there. It is set
/// and cleared on the loop, and read on any thread.
class ZuriruProfileOverride {
public:
    using Configuration = QMap<QString, QString>;

    void set(const QString &toml);
    void clear();
    Configuration apply(Configuration saved) const;

    /// The profile's own "config", with its credentials.
    static std::optional<QString> savedConfig(const Configuration &saved);

private:
    mutable QMutex lock_;
    std::optional<QString> toml_;
};
