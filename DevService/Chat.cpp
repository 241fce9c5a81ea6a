/*
 * Answers a chat message with a fixed text that quotes it and links to the account page. Missing
 * fields give an ordinary reply with success false, not a Refusal.
 */
#include "DevService/DevService.h"

void DevService::addChat()
{
    operations_.on("POST /api/ai-chat/chat", [this](const Call &call) {
        if (call.text("message").isEmpty() || call.text("sessionId").isEmpty())
            return QJsonObject{{"success", false}, {"error", "A message and its session are needed"}};
        const auto name = call.text("userName");
        // All three values go in at once, so a “%1” inside the message is left alone.
        const auto answer =
            QString("Hello%1. The stand-in has no assistant, but it has read “%2”. See [your account](%3).")
                .arg(name.isEmpty() ? name : ", " + name, call.text("message"), origin() + "/dev/cabinet");
        return QJsonObject{{"success", true}, {"response", answer}, {"sessionId", call.text("sessionId")}};
    });
}
