#pragma once

#include "Platform/tasks/TaskOwner.h"
#include "Platform/time/Clock.h"
#include "TAVIONE/connection/ConnectRequest.h"
#include "TAVIONE/connection/config/ServedConfig.h"
#include "TAVIONE/connection/flow/EngineWatch.h"

#include <source_location>

class ConnectAttempt;
class VPNManager;

/// How a reconnect differs from the plain one.
struct ReconnectOptions {
    /// The reason to report if the reconnect cuts a running attempt short.
    std::optional<QString> cutWhy;
    /// Runs between the two tunnels.
    std::function<Task<>()> whileDown;
    /// The connect that raises the new tunnel.
    ConnectRequest request{.automatic = true};
};

/// Raises and lowers the tunnel: one connect at a time, from its gates to the engine's start, and the one
/// disconnect that ends every session.
class ConnectFlow {
public:
    explicit ConnectFlow(VPNManager &manager);
    ~ConnectFlow();

    /// Starts a connect. True when the engine took the start; only the status tells whether a tunnel comes of it. False
    /// when the connect was turned away or overtaken. Throws what made it fail, after the status has shown it.
    /// A press joins a running connect that wants the same, and overtakes any other; all other callers yield to
    /// it. Only a press is given up when the caller's task is cancelled, and only a press chooses the source.
    Task<bool> connect(ConnectRequest request);
    /// Starts taking the tunnel down, and ends a connect that is under way, as well as the wish to be connected. To
    /// move a tunnel, use reconnect().
    void disconnect(bool userInitiated, const std::optional<QString> &cutWhy = {},
                    std::source_location caller = std::source_location::current());
    /// Disconnects and waits until the tunnel is down, or is taken to be. Cancelling doesn't shorten the wait.
    Task<> disconnectAndWait(std::source_location caller = std::source_location::current());
    /// Lowers the tunnel, waits and raises it again, unless somebody connected or switched off in between. When
    /// that fails, the wish to be connected is restored. Never throws, and cancelling doesn't reach it.
    Task<bool> reconnect(QString why, ReconnectOptions options = {},
                         std::source_location caller = std::source_location::current());

    /// Rises with every connect that passes its gates, and with every disconnect.
    int connectGeneration() const { return generation_; }
    /// Whether nobody has connected, disconnected or switched off since connectGeneration() was `generation`.
    bool isUndisturbedSince(int generation) const;
    bool isConnectInFlight() const { return attempt_ != nullptr; }
    /// Whether a connect is in flight that has set the status to connecting.
    bool isConnectCommitted() const;
    /// Whether the tunnel is the account's own, which moves with the account's location. One on an imported source
    /// doesn't, nor does the service channel.
    bool followsAccount() const;

    /// Follows the engine's status from now on, as if nothing had been seen of it yet.
    void observeEngineStatus() { engine_.observeEngineStatus(); }
    /// Stops the engine, and hears nothing more of the tunnel that it carried.
    void abandonEngine();

    /// True while a committed attempt has neither come up nor ended. Despite the name, this is no change of location.
    bool isSwitching = false;
    /// What set off the latest connect: "manual" or "auto".
    QString connectTriggerHint = "manual";
    /// The devices of other VPNs that were there when the person connected: ours runs beside them.
    QSet<QString> otherVPNs;
    /// Why the latest connect got no fresh configuration.
    std::optional<ConfigFetchFailure> lastConnectConfigFetch;

private:
    Task<bool> run(std::shared_ptr<ConnectAttempt> attempt, Task<bool> previous);
    Task<bool> raiseAgain(QString why, ReconnectOptions options, int generation);
    void nextGeneration();
    void forceDown();

    VPNManager &manager_;
    EngineWatch engine_;
    int generation_ = 0;
    /// The latest connect while it runs, and its task.
    std::shared_ptr<ConnectAttempt> attempt_;
    Task<bool> running_;
    Timer stopLimit_;
    TaskOwner tasks_;
};
