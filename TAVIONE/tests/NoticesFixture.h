#pragma once

#include "Platform/json/Json.h"
#include "Platform/process/Program.h"
#include "Platform/testing/RecordedLog.h"
#include "Platform/testing/TestServer.h"
#include "Platform/testing/TestWorld.h"
#include "Platform/trust/Trust.h"
#include "Platform/trust/TrustRoots.h"
#include "TAVICore/api/APIClient.h"
#include "TAVICore/events/ClientEventQueue.h"

#include <gtest/gtest.h>

/// A person who is signed in at a service that answers each path as the test says, and all others with a success.
class NoticesFixture : public testing::Test {
protected:
    NoticesFixture()
    {
        TrustRoots::shared().add(authority.certificate());
        auto &program = Program::shared();
        program.version = "1.9";
        program.settings["APIBaseURL"] = server.url("");
        program.settings["APIKeyPins"] = QJsonArray{QString::fromLatin1(publicKeyPin(authority.certificate()))};
        server.answer = [this](const Request &request) {
            return answers.value(request.url.section('?', 0, 0), {.body = R"({"success": true})"});
        };
        APIClient::shared().saveAuthToken("a-token-of-some-length");
    }

    /// The bodies that have come to a path.
    QList<QJsonObject> sent(const QString &path) const
    {
        QList<QJsonObject> bodies;
        for (const auto &request : server.requests) {
            if (request.url.section('?', 0, 0) == path)
                bodies << decode<QJsonObject>(request.body.value_or("{}"));
        }
        return bodies;
    }
    /// The events that wait, as "name state result reason", without what they lack.
    static QStringList events(const QString &prefix)
    {
        QStringList texts;
        for (const auto &event : ClientEventQueue::shared().waiting()) {
            const QStringList words{event.event, event.state.value_or(""), event.result.value_or(""),
                                    event.reason.value_or("")};
            if (event.event.startsWith(prefix))
                texts << words.join(' ').simplified();
        }
        return texts;
    }
    bool logged(const QString &text) const { return !log.lines().filter(text).isEmpty(); }

    const RecordedLog log;
    TestWorld world;
    const TestAuthority authority{"Notices"};
    QHash<QString, TestAnswer> answers;
    TestServer server{authority.issue({"localhost"})};
};
