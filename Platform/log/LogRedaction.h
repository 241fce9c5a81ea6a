#pragma once

/// What may be logged, stored or reported of texts that hold secrets.
struct LogRedaction {
    /// A web address with its host alone: "https://host/…(11 chars)". "none" when there is none.
    static QString url(const QString &text);
    /// A link with its user and host, without password and query: "trusttunnel://ann:***@host:443 (96 chars)".
    /// Any other text gives only its length.
    static QString uri(const QString &text);

    /// A text with the passwords and queries of its links, and whatever follows a word like "token=", masked.
    static QString secrets(QString text);
};
