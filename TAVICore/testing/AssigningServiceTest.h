/*
 * Prepares a signed-in user and a service whose configuration answer points to a list of two
 * links, the channel's and the assigned one. Requests are answered from a table by path, which a
 * test can change at any time, and logged lines and waiting events are gathered for checking.
 */
#pragma once

#include "Platform/defaults/Defaults.h"
#include "Platform/json/Json.h"
#include "TAVICore/brand/AppGroup.h"
#include "TAVICore/credentials/SharedAuthKeychain.h"
#include "TAVICore/testing/ServiceTest.h"
#include "TAVICore/testing/TakenEvents.h"
#include "TAVICore/tunnel/TunnelRecords.h"

/// The ground of tests of the tunnel's own conversation: somebody is signed in, and the service serves them a list.
class AssigningServiceTest : public ServiceTest {
protected:
    AssigningServiceTest()
    {
        // The marker is the user name in `channel`; the other two links have another.
        Program::shared().settings["ServiceAccountMarkers"] = QJsonArray{"svc"};
        SharedAuthKeychain::saveToken("token");
        SharedAuthKeychain::saveUser(1, {}, {});
        answer("/vpn/config", {{"subscription_url", service.url("/list", "api.example")}});
        answers["/list"].body = (channel + "\r\n" + assigned + "\r\n").toUtf8();
        service.answer = [this](const Request &request) {
            // "/api/mobile/vpn/config" is looked up as "/vpn/config", while "/list" stays as it
            // is. The hook runs before the lookup, so it can still change this very answer.
            // Unknown paths get 404.
            const auto path = QUrl(request.url).path().remove("/api/mobile");
            beforeAnswer(path);
            return answers.value(path, {.status = 404});
        };
    }

    void answer(const QString &path, const QJsonObject &reply) { answers[path] = {.body = printJson(reply)}; }
    bool hasLogged(const QString &text) const { return !lines.filter(text).isEmpty(); }

    /// The waiting events, each in a line, without its time.
    static QStringList takeEvents()
    {
        QStringList events;
        for (const auto &event : takenEvents()) {
            // Absent facts become empty texts, and simplified() closes the gaps they leave: a key
            // "a" with only a result "b" gives "a b".
            const QStringList facts{event["key"], event["reason"], event["result"], event["detail"], event["ctx"]};
            events << facts.join(' ').simplified();
        }
        return events;
    }

    const QString channel = "tt://svc:x@channel.example";
    // This link isn't in the served list, and its host has a capital letter, unlike the assigned
    // one.
    const QString running = "tt://ann:x@Old.example";
    const QString assigned = "tt://ann:x@new.example";
    QHash<QString, TestAnswer> answers;
    std::function<void(const QString &path)> beforeAnswer = [](const QString &) {};
    QStringList lines;
    const std::function<void(const QString &)> log = [this](const QString &line) { lines << line; };
};
