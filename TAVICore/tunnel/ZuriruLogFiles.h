#pragma once

/// Where the extension keeps its logs, which the application reads back. Nothing when the app group's folder
/// can't be had.
struct ZuriruLogFiles {
    /// One line, written when the process begins.
    static std::optional<QString> init();
    static std::optional<QString> current();
    /// What the current one held when it last grew too large.
    static std::optional<QString> previous();
};

/// Earlier versions kept the logs at the top of the app group's folder.
void moveZuriruLogsToDocuments();
