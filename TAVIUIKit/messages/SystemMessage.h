#pragma once

#include <QtQml/qqmlregistration.h>

/// A message that comes before everything else in a window, with a button or two. Whoever sends it gives texts
/// in the person's language; `SystemMessageModifier` shows it.
class SystemMessage {
    Q_GADGET
    QML_VALUE_TYPE(systemMessage)
    Q_PROPERTY(QUuid id MEMBER id CONSTANT)
    Q_PROPERTY(Kind kind MEMBER kind CONSTANT)
    Q_PROPERTY(QString title MEMBER title CONSTANT)
    Q_PROPERTY(QString message MEMBER message CONSTANT)
    Q_PROPERTY(QString primaryLabel MEMBER primaryLabel CONSTANT)
    Q_PROPERTY(QString secondaryLabel MEMBER secondaryLabel CONSTANT)
    Q_PROPERTY(QString communityLine READ communityLine CONSTANT)
    Q_PROPERTY(bool showsClose MEMBER showsClose CONSTANT)
    Q_PROPERTY(bool keyboardShortcuts MEMBER keyboardShortcuts CONSTANT)

public:
    enum class Kind { Error, Success, Notice, Info };
    Q_ENUM(Kind)

    Kind kind = Kind::Info;
    QString title;
    QString message;
    QString primaryLabel;
    std::function<void()> primaryAction;
    /// The second button's text. When it is empty, there is no second button.
    QString secondaryLabel;
    std::function<void()> secondaryAction;
    /// Adds a line on where to get help from the community.
    bool showCommunity = false;
    bool showsClose = false;
    /// Return presses the first button, Escape the second or the one that closes. Not for a message that comes unasked,
    /// while the person may be typing.
    bool keyboardShortcuts = false;
    QUuid id = QUuid::createUuid();

    /// The line with the link to the community; empty unless it is asked for and the brand has one.
    QString communityLine() const;
    Q_INVOKABLE void runPrimary() const { run(primaryAction); }
    Q_INVOKABLE void runSecondary() const { run(secondaryAction); }

private:
    static void run(const std::function<void()> &action)
    {
        if (action)
            action();
    }
};

using SystemMessageKind = SystemMessage::Kind;
