#pragma once

#include "Platform/json/Json.h"
#include "Platform/testing/TestServer.h"
#include "TAVICore/api/Replies.h"

/// Ends an operation, and becomes the service's form of an error.
struct Refusal {
    Refusal(int status, ErrorResponse reply) : status(status), reply(std::move(reply)) {}
    Refusal(int status, const QString &code, const QString &error) : Refusal(status, {.error = error, .code = code}) {}

    int status;
    ErrorResponse reply;
};

/// What an operation is asked.
struct Call {
    Request request;
    /// What stands in place of the "*" in the operation's path.
    QString item;
    QJsonObject body;

    /// From the body; empty when there is none.
    QString text(const char *key) const { return body[QLatin1StringView(key)].toString(); }
    bool flag(const char *key) const { return body[QLatin1StringView(key)].toBool(); }
    QString query(const char *key) const;
    QString token() const;
    QString deviceId() const;
};

/// The operations of the service, by their verbs and paths:
///
///     operations.on("GET /user/devices", [&](const Call &call) { return UserDevicesResponse{…}; });
///
/// An operation returns a record, a JSON object, a whole TestAnswer, or nothing, which says success. Paths
/// that begin with "/api" or "/dev" are whole; the others stand below the API's base.
class Operations {
public:
    static constexpr auto base = "/api/mobile";
    /// The service's time, to the second.
    static QDateTime now();

    template <class F> void on(const QString &verbAndPath, F operation)
    {
        operations_[verbAndPath.section(' ', 0, 0) + ' ' + whole(verbAndPath.section(' ', 1))] =
            [operation](const Call &call) {
                if constexpr (std::is_void_v<std::invoke_result_t<F, const Call &>>) {
                    operation(call);
                    return json(SimpleResponse{true});
                } else {
                    return json(operation(call));
                }
            };
    }

    /// "/api/mobile/auth/login" for "/auth/login".
    static QString whole(const QString &path);
    TestAnswer perform(const Request &request) const;
    static TestAnswer refuse(const Refusal &refusal) { return json(refusal.reply, refusal.status); }

private:
    static TestAnswer json(const TestAnswer &answer) { return answer; }
    template <class Reply> static TestAnswer json(const Reply &reply, int status = 200)
    {
        TestAnswer answer{.status = status, .body = encode(reply, JsonDates::UtcText)};
        answer.headers.set("Content-Type", "application/json");
        return answer;
    }

    QHash<QString, std::function<TestAnswer(const Call &)>> operations_;
};
