#pragma once

#include "DevService/DevService.h"
#include "Platform/tasks/Timing.h"
#include "Platform/testing/RecordedLog.h"
#include "Platform/testing/TestWorld.h"
#include "TAVICore/events/ClientEventQueue.h"
#include "TAVIONE/connection/VPNManager.h"

#include <gtest/gtest.h>

#include <QTcpServer>
#include <QTcpSocket>

/// The ground of the connection's tests: the whole manager, for a person who is signed in at the stand-in for the
/// service, with the watchdogs of a launch. Tunnels are those of `world.vpn`: left alone, they rise at once, carry
/// traffic and are armed for on-demand. A failed test prints its log.
class ConnectionTest : public testing::Test {
protected:
    ConnectionTest();
    ~ConnectionTest() override;

    /// Returns the manager, which is launched at the first call. Arrange what an earlier run has left before then.
    VPNManager &vpn();
    VPNStatus::State status() { return vpn().status->state; }
    VPNStatus::State shown() { return vpn().displayStatus().state; }

    /// Starts a connect as the person's press does, and returns before any of it has run.
    TaskOwner::Started<bool> press(ConnectRequest request = {});
    /// Starts a connect, and lets time pass until the person sees "connected".
    [[nodiscard]] bool connect();
    /// Turns the VPN on or off as the widget's switch does.
    void switchInWidget(bool on);
    /// Gives or takes the network. Without it no name resolves, nothing answers, and no tunnel rises.
    void setNetwork(bool isThere);
    /// Gives or takes the router's uplink. Without it the system still sees a network, but nothing works either.
    void setUplink(bool isThere);
    /// From now on, what is sent without an uplink is swallowed instead of refused.
    void swallowWithoutUplink();
    /// From now on configurations lead to nodes by their names alone, and of a name's addresses the first, which is of
    /// IPv6, never answers.
    void loseIPv6();
    /// Docks the laptop, or takes it along.
    void moveToOtherNetwork();

    /// Turns the clock in steps, and before each lets all that is on the wire arrive.
    void pass(Seconds duration, Seconds step = 0.25s);
    /// Lets time pass until the condition holds; returns false when it doesn't within the limit.
    [[nodiscard]] bool passUntil(const std::function<bool()> &condition, Seconds limit = 120s);
    [[nodiscard]] bool passUntilShown(VPNStatus::State state, Seconds limit = 120s);
    /// Lets time pass until the task has ended, and returns its result or throws its error.
    template <class T> T outcome(Task<T> task)
    {
        const auto waiting = start(waitFor(std::move(task)));
        if (!passUntil([&] { return waiting.isDone(); }))
            throw TimedOut();
        return waiting.result();
    }
    /// Lets requests and handshakes come to their ends without turning the clock.
    static void drain();

    /// The events of this name so far, uploaded or not.
    QList<ClientEventQueue::Event> events(const QString &name) const;
    bool logged(const QString &text) const;

    /// Whether bytes come through a tunnel that is up, and the public resolvers answer.
    bool carriesTraffic = true;
    /// Whether entries can be reached without a relay, which would listen at `relayAddress`.
    bool reachesEntries = true;
    static constexpr auto relayAddress = "127.0.0.3";
    /// Whether the hosts answer by which an open network is told from a restricted one.
    bool reachesCanaries = true;

    const RecordedLog log;
    TestWorld world;
    DevService service;

private:
    void turn(Seconds step);
    void layNames();
    bool hasNetwork() const;

    bool hasUplink_ = true;
    bool hasDeadIPv6_ = false;
    struct SilentPort {
        SilentPort(const QHostAddress &address, int port);

        QTcpServer server;
        std::array<QTcpSocket, 2> queue;
    };
    std::list<SilentPort> silentPorts_;
    QTcpServer resolver_;
    QList<ClientEventQueue::Event> uploaded_;
    VPNManager *manager_ = nullptr;
};

void PrintTo(const VPNStatus &status, std::ostream *out);
void PrintTo(VPNStatus::State state, std::ostream *out);
