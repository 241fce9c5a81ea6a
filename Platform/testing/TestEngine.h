#pragma once

#include "Platform/tunnel/EnginePlugin.h"

class TestWorld;

/// The engine behind a test's TunnelEngine::shared(). It starts and stops at once unless it is told otherwise, and
/// the test speaks for it through `listener`. Without one a test has no engine installed.
class TestEngine : public EnginePlugin {
public:
    explicit TestEngine(TestWorld &world);

    /// The answers to the next starts; when none is left a start succeeds.
    QList<Error> failures;
    /// Leaves the answer to the test: `engine.listener->started({})`.
    bool holdsStarts = false;
    QString device;
    quint64 received = 0;
    quint64 sent = 0;
    /// The port on loopback where every connection through the tunnel ends; none is there by default.
    quint16 port = 1;

    /// Set from the first start on.
    Listener *listener = nullptr;
    QStringList documents;
    /// What the listener gave as the profile's configuration, at each start.
    QList<QMap<QString, QString>> profiles;
    QList<LogLevel> levels;
    bool isRunning = false;
    bool isAsleep = false;

    void start(const QString &document, Listener &listener) override;
    void stop() override;
    void sleep() override { isAsleep = true; }
    void wake() override { isAsleep = false; }
    void setLogLevel(LogLevel level) override { levels << level; }
    QString deviceName() const override { return device; }
    quint64 receivedBytes() const override { return received; }
    quint64 sentBytes() const override { return sent; }
    Endpoint wayTo(const Endpoint &) const override { return {"127.0.0.1", port}; }
};
