#pragma once

/// What may be logged, stored or reported of texts that hold secrets.
struct LogRedaction {
    /// A link with its user and host, without password and query: "trusttunnel://ann:***@host:443 (96 chars)".
    /// Any other text gives only its length.
    static QString uri(const QString &text);

    /// A text with the passwords and queries of its links, and whatever follows a word like "token=", masked.
    static QString secrets(QString text);
};
