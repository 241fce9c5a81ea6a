#pragma once

#include "TAVIUIKit/forms/RowList.h"

#include <QtQml/qqmlregistration.h>

class AIChatViewModel;

struct ChatRow {
    Q_GADGET
    QML_VALUE_TYPE(chatRow)
    Q_PROPERTY(bool isUser MEMBER isUser CONSTANT)
    Q_PROPERTY(QVariantList pieces READ pieces CONSTANT)

public:
    bool isUser = false;
    QString text;

    /// The text as a list of ChatSegments. Only the assistant's messages have links.
    QVariantList pieces() const;
    bool operator==(const ChatRow &) const = default;
};

/// The chat with the assistant, as its tab shows it.
class MacSupportChatModel : public QObject {
    Q_OBJECT
    QML_ELEMENT
    Q_PROPERTY(QAbstractListModel *messages READ messages CONSTANT)
    /// The newest message as it is read, without addresses.
    Q_PROPERTY(QString newestText READ newestText NOTIFY changed)
    Q_PROPERTY(QString inputText READ inputText WRITE setInputText NOTIFY changed)
    Q_PROPERTY(bool isLoading READ isLoading NOTIFY changed)
    Q_PROPERTY(bool canSend READ canSend NOTIFY changed)

public:
    MacSupportChatModel();

    QAbstractListModel *messages() { return &rows_; }
    QString newestText() const;
    QString inputText() const;
    void setInputText(const QString &text);
    bool isLoading() const;
    bool canSend() const;

    Q_INVOKABLE void appear();
    Q_INVOKABLE void send();

Q_SIGNALS:
    void changed();

private:
    void rebuild();

    AIChatViewModel &chat_;
    RowList rows_;
};
