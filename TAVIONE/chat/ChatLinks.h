#pragma once

/// A piece of a message, as a ChatBubble takes it.
struct ChatSegment {
    Q_GADGET
    Q_PROPERTY(QString text MEMBER text CONSTANT)
    Q_PROPERTY(QString url MEMBER url CONSTANT)

public:
    QString text;
    /// The link's address, always http or https; empty for plain text.
    QString url;

    bool operator==(const ChatSegment &) const = default;
};

/// What the chat makes of texts.
struct ChatLinks {
    /// Finds [labelled](links), web addresses, and the hosts and handles of ServiceSites.
    static QList<ChatSegment> segments(const QString &text);
    /// The name by which the assistant may address the person; nothing for what is no real name.
    static std::optional<QString> userName(const std::optional<QString> &name);
};
