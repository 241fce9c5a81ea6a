/*
 * Holds one conversation: its messages, the input, the session id and whether an answer is
 * awaited. send() stores the question and starts ask(), which waits for the request, appends the
 * outcome and stores the chat again. The two outcomeOf() functions turn a reply or an exception
 * into a text to show and facts to report, so ask() has one path for success and failure.
 * loadHistory() belongs before the first send(), which would otherwise overwrite the stored chat
 * with what is in memory.
 */
#include "TAVIONE/chat/AIChatViewModel.h"

#include "Platform/defaults/Defaults.h"
#include "Platform/http/URLError.h"
#include "Platform/json/Json.h"
#include "Platform/texts/Texts.h"
#include "Platform/world/World.h"
#include "TAVICore/account/AccountEpoch.h"
#include "TAVICore/credentials/KeychainHelper.h"
#include "TAVICore/events/ClientEventQueue.h"
#include "TAVICore/log/AppLogger.h"
#include "TAVIONE/chat/ChatAPI.h"

JSON_FIELDS(ChatMessage, id, text, isUser, timestamp)

namespace {

constexpr auto messagesKey = "aiChatMessages";
constexpr auto sessionIdKey = "aiChatSessionId";
constexpr qsizetype maxMessages = 100;
constexpr qsizetype trimToCount = 50;
constexpr int maxAgeDays = 30;

QString freshId()
{
    return QUuid::createUuid().toString(QUuid::WithoutBraces).toUpper();
}

int charactersIn(const QString &text)
{
    // \X matches a character as a reader sees it, so a thumbs-up with a skin tone counts as one,
    // though it takes four UTF-16 units.
    static const QRegularExpression character("\\X");
    int count = 0;
    for (auto matches = character.globalMatch(text); matches.hasNext(); matches.next())
        ++count;
    return count;
}

/// What the assistant says, and what is reported of it.
struct Outcome {
    QString text;
    /// Why it failed.
    std::optional<QString> reason;
    QJsonObject facts{{"auth", false}};
};

Outcome outcomeOf(const ChatAnswer &answer)
{
    QJsonObject facts{{"http", answer.status}, {"auth", answer.sentToken}};
    // A reply marked successful but without text is treated as a server error, so no empty message
    // gets into the chat.
    if (const auto text = answer.reply.response.value_or(""); answer.reply.success && !text.isEmpty()) {
        facts["chars"] = charactersIn(text);
        return {text, std::nullopt, facts};
    }
    if (const auto error = answer.reply.error.value_or(""); !error.isEmpty())
        AppLogger::app.error("AI chat error from backend: %s", error);
    return {localized("something_went_wrong"), "server_error", facts};
}

// Takes the request before it is awaited, so that its exceptions arise inside this try. The
// specific handlers must stay ahead of std::exception, whose empty handler leaves the reason as
// "other".
Task<Outcome> outcomeOf(Task<ChatAnswer> request)
{
    QString reason = "other";
    try {
        co_return outcomeOf(co_await request);
    } catch (const URLError &error) {
        if (error.code == URLError::NotConnectedToInternet || error.code == URLError::NetworkConnectionLost)
            co_return Outcome{localized("no_internet"), "no_internet"};
        reason = error.code == URLError::TimedOut ? "timeout" : "network";
    } catch (const ChatRateLimited &) {
        co_return Outcome{localized("too_many_requests"), "rate_limited"};
    } catch (const JsonError &) {
        reason = "bad_response";
    } catch (const std::exception &) {
    }
    co_return Outcome{localized("something_went_wrong"), reason};
}

} // namespace

AIChatViewModel &AIChatViewModel::shared()
{
    return World::shared<AIChatViewModel>();
}

AIChatViewModel::AIChatViewModel() : sessionId_(freshId()) {}

void AIChatViewModel::setInputText(const QString &text)
{
    inputText_ = text;
    Q_EMIT changed();
}

void AIChatViewModel::loadHistory()
{
    if (isLoading_)
        return;
    const auto &defaults = Defaults::standard();
    sessionId_ = defaults.get(sessionIdKey, freshId());
    // With nothing stored the list becomes empty; stored data that can't be decoded leaves the
    // messages in memory as they are.
    messages_ = tryDecode<QList<ChatMessage>>(defaults.get<QByteArray>(messagesKey, "[]")).value_or(messages_);

    const auto cutoff = Clock::shared().date().toLocalTime().addDays(-maxAgeDays);
    if (const auto old = messages_.removeIf([&](const ChatMessage &message) { return message.timestamp < cutoff; }))
        AppLogger::app.info("AIChat: Removed %ld messages older than %ld days", old, maxAgeDays);
    if (const auto surplus = trim())
        AppLogger::app.info("AIChat: Trimmed %ld old messages, keeping %ld", surplus, trimToCount);
    // This comes after both removals, so a chat whose messages have all aged out gets the welcome
    // again.
    if (messages_.isEmpty())
        append(localized("ai_chat_welcome_text"), false);
    saveHistory();
    Q_EMIT changed();
}

void AIChatViewModel::trackOpened(const QString &surface) const
{
    const bool signedIn = KeychainHelper::shared().getToken().has_value();
    ClientEventQueue::shared().track(
        {.event = "ai_chat_opened",
         .detail = surface,
         .context = {{"surface", surface}, {"messages", messages_.size()}, {"signedIn", signedIn}}});
}

void AIChatViewModel::send()
{
    if (!canSend())
        return;
    const auto text = std::exchange(inputText_, {}).trimmed();
    append(text, true);
    // Stored before the request starts, so the question is kept even if the program ends before
    // the answer comes.
    saveHistory();
    isLoading_ = true;
    ClientEventQueue::shared().track(
        {.event = "ai_chat_sent", .context = {{"chars", charactersIn(text)}, {"lang", chatLanguageCode()}}});
    tasks_.start(ask(text));
    Q_EMIT changed();
}

Task<> AIChatViewModel::ask(QString text)
{
    // The epoch and the start time must be taken before the wait: one shows whether the account
    // has changed since, the other gives the duration in the report.
    const AccountEpoch asked;
    const auto began = Clock::shared().uptime();
    auto outcome = co_await outcomeOf(performChatRequest(text, sessionId_));
    // Cleared even when the account has changed, as canSend() would otherwise stay false.
    isLoading_ = false;
    // An answer to a former account's question is neither reported nor added to the chat that is
    // now shown.
    if (asked.isCurrent()) {
        outcome.facts["ms"] = qint64((Clock::shared().uptime() - began) / 1ms);
        ClientEventQueue::shared().track({.event = "ai_chat_reply",
                                          .reason = outcome.reason,
                                          .result = outcome.reason ? "error" : "ok",
                                          .context = outcome.facts});
        append(outcome.text, false);
        trim();
        saveHistory();
    }
    Q_EMIT changed();
}

void AIChatViewModel::forget()
{
    // The pending request ends first, so that its answer can't land in the new session. An ended
    // ask() doesn't reach its own reset of isLoading_, which is why the flag is cleared here too.
    tasks_.endAll();
    Defaults::standard().removeAll({messagesKey, sessionIdKey});
    messages_.clear();
    inputText_.clear();
    isLoading_ = false;
    sessionId_ = freshId();
    Q_EMIT changed();
}

void AIChatViewModel::append(const QString &text, bool isUser)
{
    messages_ << ChatMessage{freshId(), text, isUser, Clock::shared().date()};
}

/// How many had to go.
qsizetype AIChatViewModel::trim()
{
    // Cutting to 50 rather than to the limit keeps trimming rare: 101 messages lose the oldest 51,
    // while exactly 100 lose none.
    const auto surplus = messages_.size() > maxMessages ? messages_.size() - trimToCount : 0;
    messages_.remove(0, surplus);
    return surplus;
}

void AIChatViewModel::saveHistory() const
{
    Defaults::standard().set(messagesKey, encode(messages_));
    Defaults::standard().set(sessionIdKey, sessionId_);
}
