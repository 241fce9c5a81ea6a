// The engine's front and the host's sleep. Starts and stops of the host are tested through the VPN service.

#include "Platform/process/Program.h"
#include "Platform/testing/RecordedLog.h"
#include "Platform/testing/SecretSession.h"
#include "Platform/testing/TestEngine.h"
#include "Platform/testing/TestWorld.h"
#include "Platform/tunnel/SleepWatch.h"
#include "Platform/tunnel/TunnelEngine.h"

#include <gtest/gtest.h>

#include <QtDBus>

#include <poll.h>
#include <unistd.h>

TEST(TunnelEngineTest, WhatIsNoEngineIsNotLoaded)
{
    // A genuine Qt plugin of another kind: the file exists, but its interface is the wrong one,
    // and the log has to name it.
    const auto otherPlugin = QLibraryInfo::path(QLibraryInfo::PluginsPath) + "/platforms/libqoffscreen.so";
    const std::pair<QString, const char *> cases[] = {{"", "\"TunnelEngine\" is missing"},
                                                      {"/nowhere.so", "/nowhere.so"},
                                                      {otherPlugin, "PlatformIntegrationFactoryInterface"}};
    for (const auto &[named, told] : cases) {
        // A new world for each case, so that the engine is looked up again with the setting made
        // below.
        TestWorld world;
        Program::shared().settings["TunnelEngine"] = named;
        const RecordedLog log;
        EXPECT_FALSE(TunnelEngine::shared().isInstalled());
        EXPECT_TRUE(log.lines().join('\n').contains(told)) << qPrintable(log.lines().join('\n'));
        // Without an engine a start fails with VPNError, while a stop completes quietly.
        EXPECT_THROW(await(TunnelEngine::shared().start("")), VPNError);
        await(TunnelEngine::shared().stop());
    }
}

TEST(TunnelEngineTest, HearsOtherThreadsOnTheLoopAndInOrder)
{
    TestWorld world;
    TestEngine plugin(world);
    auto &engine = TunnelEngine::shared();
    QStringList heard;
    const auto logging = engine.observeLog([&](auto, const QString &line) { heard << line; });
    // Keeps the start open until the listener is told, so the test decides when it completes.
    plugin.holdsStarts = true;
    const auto started = start([&]() -> Task<> {
        co_await engine.start("");
        heard << "up";
    });
    settle();
    // The thread is joined before the check, so both calls have been made by then; they are only
    // waiting for the loop.
    std::thread([&] {
        plugin.listener->logged(TunnelEngine::LogLevel::debug, "selected");
        plugin.listener->started({});
    }).join();
    EXPECT_TRUE(heard.isEmpty());
    settle();
    // The log line was reported before the start completed and must be heard before it.
    EXPECT_EQ(heard, (QStringList{"selected", "up"}));
}

TEST(TunnelEngineTest, ACancelledStartStopsTheEngineWhoseLastWordsDoNotCount)
{
    TestWorld world;
    TestEngine plugin(world);
    auto &engine = TunnelEngine::shared();
    // Stays subscribed to the end, so a report that slips through after the stop fails the test.
    const auto givingUp = engine.observeGivingUp([](const auto &) { ADD_FAILURE() << "gave up after its stop"; });
    plugin.holdsStarts = true;
    const auto started = start(engine.start(""));
    settle();
    started.cancel();
    settle();
    EXPECT_THROW(started.result(), TaskCancelled);
    // Cancelling the start also stops the plugin, although it never reported that it was up.
    EXPECT_FALSE(plugin.isRunning);
    // Comes after the stop; the settle() that follows gives it the chance to be delivered wrongly.
    plugin.listener->gaveUp({});
    settle();
}

namespace {

/// Gives out locks, and sees whether the last one is still held.
class LoginManager : public QDBusVirtualObject {
public:
    explicit LoginManager(const QDBusConnection &bus) : bus_(bus)
    {
        // The object is registered before the name, so whoever sees the name appear finds the
        // object there.
        bus_.registerVirtualObject("/org/freedesktop/login1", this);
        bus_.registerService("org.freedesktop.login1");
    }
    void prepareForSleep(bool isAsleep)
    {
        bus_.send(
            QDBusMessage::createSignal("/org/freedesktop/login1", "org.freedesktop.login1.Manager", "PrepareForSleep")
            << isAsleep);
    }
    bool isDelayed() const
    {
        // No events are asked for, but poll() reports a hang-up regardless. A result of 0
        // therefore means that somebody still holds the writing end; the zero timeout makes it
        // return at once.
        pollfd closed{lock_, 0, 0};
        return lock_ >= 0 && poll(&closed, 1, 0) == 0;
    }

private:
    QString introspect(const QString &) const override { return {}; }
    bool handleMessage(const QDBusMessage &call, const QDBusConnection &) override
    {
        std::array<int, 2> ends{};
        // pipe() comes last, so descriptors are made only for a call that is accepted: an Inhibit
        // whose fourth argument is "delay".
        if (call.member() != "Inhibit" || call.arguments().value(3) != "delay" || pipe(ends.data()) != 0)
            return false;
        bus_.send(call.createReply(QVariant::fromValue(QDBusUnixFileDescriptor(ends[1]))));
        // The reply carries a duplicate. If this end stayed open, the reading end would never see
        // the hang-up and the lock would seem held for good.
        close(ends[1]);
        lock_ = ends[0];
        return true;
    }

    QDBusConnection bus_;
    std::atomic<int> lock_ = -1;
};

} // namespace

TEST(SleepWatchTest, TheComputerSleepsOnlyAfterTheProviderWasToldEveryTime)
{
    TestWorld world;
    SecretSession session;
    LoginManager manager(session.bus());
    QList<bool> told;
    // The watch gets its own connection, so its calls and the signals travel over the bus as
    // between two programs.
    const SleepWatch watch([&](bool isAsleep) { told << isAsleep; },
                           QDBusConnection::connectToBus(qEnvironmentVariable("DBUS_SESSION_BUS_ADDRESS"), "watch"));
    for (int night = 0; night < 2; ++night) {
        // Sleep may be announced only once a lock is held. In the second round this waits for a
        // new one, taken after waking.
        waitUntil([&] { return manager.isDelayed(); });
        manager.prepareForSleep(true);
        waitUntil([&] { return !manager.isDelayed(); });
        // The lock is already released here, so the provider must have been told before. With an
        // empty list value() gives false and the check fails.
        EXPECT_TRUE(told.value(told.size() - 1));
        manager.prepareForSleep(false);
    }
    waitUntil([&] { return told == QList{true, false, true, false}; });
}
