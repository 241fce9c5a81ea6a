#pragma once

/// The address that the engine chose among those of a configuration.
struct SelectedEntry {
    QString address;
    std::optional<qint64> pingMs;
    std::optional<QString> name;
    /// How it became known.
    QString by = "core";

    bool operator==(const SelectedEntry &) const = default;

    /// The keys under which a record keeps its entry in the shared defaults.
    struct Keys {
        const char *address, *by, *pingMs, *name;

        std::optional<SelectedEntry> read() const;
        /// `std::nullopt` removes them.
        void write(const std::optional<SelectedEntry> &entry) const;
    };
};
