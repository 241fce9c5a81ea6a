/*
 * Shows the shared AIChatViewModel to QML. Each change there rebuilds the rows and is passed on as
 * this model's own signal, while input, sending and state go straight through to the chat. Models
 * made for different windows therefore show the same conversation and the same unsent text.
 */
#include "TAVIONE/chat/MacSupportChatModel.h"

#include "TAVIONE/chat/AIChatViewModel.h"
#include "TAVIONE/chat/ChatLinks.h"

QVariantList ChatRow::pieces() const
{
    QVariantList pieces;
    // The person's text stays one piece without an address, so nothing typed there turns into a
    // link.
    for (const auto &segment : isUser ? QList{ChatSegment{text}} : ChatLinks::segments(text))
        pieces << QVariant::fromValue(segment);
    return pieces;
}

MacSupportChatModel::MacSupportChatModel() : chat_(AIChatViewModel::shared())
{
    connect(&chat_, &AIChatViewModel::changed, this, &MacSupportChatModel::rebuild);
    // The shared chat may already hold messages, so the rows are filled without waiting for a
    // change.
    rebuild();
}

void MacSupportChatModel::rebuild()
{
    QList<RowList::Row> rows;
    for (const auto &message : chat_.messages())
        rows << RowList::Row{message.id, QVariant::fromValue(ChatRow{message.isUser, message.text})};
    rows_.set(rows);
    Q_EMIT changed();
}

QString MacSupportChatModel::newestText() const
{
    QString text;
    // last() needs a message to exist, so an empty chat gives an empty text.
    if (!chat_.messages().isEmpty())
        for (const auto &segment : ChatLinks::segments(chat_.messages().last().text))
            text += segment.text;
    return text;
}

QString MacSupportChatModel::inputText() const
{
    return chat_.inputText();
}

void MacSupportChatModel::setInputText(const QString &text)
{
    chat_.setInputText(text);
}

bool MacSupportChatModel::isLoading() const
{
    return chat_.isLoading();
}

bool MacSupportChatModel::canSend() const
{
    return chat_.canSend();
}

void MacSupportChatModel::appear()
{
    chat_.loadHistory();
    chat_.trackOpened("mac");
}

void MacSupportChatModel::send()
{
    chat_.send();
}
