#pragma once

#include "DevService/engine/StrictDocument.h"
#include "Platform/tasks/TaskOwner.h"

#include <QTcpServer>

class Connection;

/// A tunnel engine for `./run` and the tests. It reads its document strictly, in the profile too, shakes hands with one
/// of DevService's nodes, and keeps that line busy; but it has no device and carries nothing of the person's. DNS
/// queries that are sent through it are answered by itself. With resolvers that filter, each start looks up a few
/// made-up sites, and reports those that the document doesn't let pass.
class StandInEngine : public EnginePlugin {
public:
    static constexpr auto beat = 0.25s;

    StandInEngine();

    void start(const QString &document, Listener &listener) override;
    void stop() override;
    void sleep() override { isAsleep_ = true; }
    void wake() override { isAsleep_ = false; }
    void setLogLevel(LogLevel level) override { level_ = level; }
    QString deviceName() const override { return {}; }
    quint64 receivedBytes() const override { return received_; }
    quint64 sentBytes() const override { return sent_; }
    Endpoint wayTo(const Endpoint &) const override { return {"127.0.0.1", resolver_.serverPort()}; }

private:
    using Line = std::shared_ptr<Connection>;
    struct Way {
        Line line;
        QString address;
        Seconds ping{};
    };

    Task<> run(QString document);
    Task<Line> rise(QString text);
    Task<Line> reachNode(StrictDocument document);
    Task<Way> reachAddress(StrictDocument document, QString address);
    /// Throws what the node's word makes an error.
    Task<> exchange(Line line, QByteArray bytes);
    void answerQuery(QTcpSocket &socket);
    void lookUpSamples(const StrictDocument::Filter &filter) const;
    void log(LogLevel level, const QString &line) const;

    Listener *listener_ = nullptr;
    LogLevel level_ = LogLevel::info;
    bool isCarrying_ = false;
    bool isAsleep_ = false;
    quint64 received_ = 0;
    quint64 sent_ = 0;
    QTcpServer resolver_;
    TaskOwner tasks_;
};
