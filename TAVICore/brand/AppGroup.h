#pragma once

class Defaults;

/// What all programs of the brand share: the application, the tunnel and the widget.
struct AppGroup {
    static Defaults &defaults();
    /// The path of a file in the shared folder; nothing when the folder can't be had.
    static std::optional<QString> file(const QString &name);
};
