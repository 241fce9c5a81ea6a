#pragma once

#include "Platform/tasks/Task.h"

class JsonFields;

struct ChatResponse {
    bool success = false;
    std::optional<QString> response;
    std::optional<QString> error;

    void fields(JsonFields &json);
};

struct ChatAnswer {
    ChatResponse reply;
    int status = 0;
    bool sentToken = false;
};

/// The assistant takes no more messages for now.
struct ChatRateLimited : std::exception {};

QString chatLanguageCode();

/// Asks the service's assistant. It stands beside the API: no common headers, and a 401 ends no session. Throws
/// URLError, JsonError or ChatRateLimited.
Task<ChatAnswer> performChatRequest(QString message, QString sessionId);
