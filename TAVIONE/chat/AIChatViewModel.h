#pragma once

#include "Platform/tasks/TaskOwner.h"

class JsonFields;

struct ChatMessage {
    QString id;
    QString text;
    /// False for the assistant's messages: an answer, the welcome, or word of a failure.
    bool isUser = false;
    QDateTime timestamp;

    void fields(JsonFields &json);
};

/// The conversation with the service's assistant. It outlives its screen, so that closing a window cuts no answer.
class AIChatViewModel : public QObject {
    Q_OBJECT

public:
    static AIChatViewModel &shared();
    AIChatViewModel();

    /// The messages, oldest first.
    const QList<ChatMessage> &messages() const { return messages_; }
    const QString &inputText() const { return inputText_; }
    void setInputText(const QString &text);
    /// Whether an answer is awaited.
    bool isLoading() const { return isLoading_; }
    bool canSend() const { return !isLoading_ && !inputText_.trimmed().isEmpty(); }

    /// Drops what is old, and welcomes the person to an empty chat. Does nothing while an answer is awaited.
    void loadHistory();
    void trackOpened(const QString &surface) const;
    /// Sends the input if canSend(). One message of the assistant follows, even when the request fails.
    void send();
    /// Erases the conversation and starts a new session, at a sign-out or a change of account.
    void forget();

Q_SIGNALS:
    void changed();

private:
    Task<> ask(QString text);
    void append(const QString &text, bool isUser);
    qsizetype trim();
    void saveHistory() const;

    QList<ChatMessage> messages_;
    QString inputText_;
    bool isLoading_ = false;
    QString sessionId_;
    TaskOwner tasks_;
};
