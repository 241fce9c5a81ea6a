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

    /// From a press until its connect has started the engine, failed or been cancelled.
    const Published<bool> &isConnectRunning = isConnectRunning_;
    /// The manager's two, but "connecting" from the press on. The manager's own status follows only once profile and
    /// network are there, since that change counts an attempt and has its failure followed up.
    VPNStatus status() const;
    VPNStatus displayStatus() const;

    void toggleConnection();
    /// For the buttons of sheets and notices: on no particular source, and never a second beside the first.
    void connectAgain();

private:
    void begin(Task<> connect);
    Task<> run(Task<> connect);
    void switchOff();

    Published<bool> isConnectRunning_;
    /// In uptime.
    std::optional<Seconds> switchedOffAt_;
    TaskOwner tasks_;
};

/// The address of the source that the person has chosen among the configurations, if that is still there.
std::optional<QString> selectedProfileURL();
