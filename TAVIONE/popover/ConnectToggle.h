#pragma once

#include "Platform/tasks/TaskOwner.h"
#include "Platform/time/Clock.h"
#include "Platform/values/Published.h"
#include "TAVIONE/connection/VPNStatus.h"

/// The person's switch in panel and main window. A connect that it has begun goes on when they close.
class ConnectToggle {
public:
    /// The text of an error status whose cause only a card tells.
    static constexpr auto connectFailed = "connect_failed";

    static ConnectToggle &shared();

    /// True from a press until its connect has started the engine, failed or been cancelled.
    const Published<bool> &isConnectRunning = isConnectRunning_;
    /// VPNManager's status and display status, but "connecting" from the press on. The manager's own status changes
    /// only once profile and network are there, since that change counts an attempt and has its failure followed up.
    VPNStatus status() const;
    VPNStatus displayStatus() const;

    void toggleConnection();
    /// Connects on the selected source, unless a connect is running. The buttons of sheets and notices use it.
    void connectAgain();

private:
    void begin(Task<> connect);
    Task<> run(Task<> connect);
    void switchOff();

    Published<bool> isConnectRunning_;
    /// The uptime at which the person last switched off.
    std::optional<Seconds> switchedOffAt_;
    TaskOwner tasks_;
};
