#pragma once

#include "Platform/tasks/Task.h"
#include "TAVIONE/connection/ConnectRequest.h"

class EngineWatch;
class VPNManager;
struct ChosenConfig;

/// One connect that has passed its gates: waits for profile, keychain and network, clears the old tunnel away, chooses
/// a configuration and starts the engine on it. Once it is overtaken, cancelled or switched off, it changes nothing.
class ConnectAttempt {
public:
    ConnectAttempt(VPNManager &manager, EngineWatch &engine, ConnectRequest request, int generation);

    /// Runs the attempt. True when the engine took the start, false when it was given up; throws what made it fail.
    Task<bool> run();

    /// Whether the attempt still counts: it has not been overtaken, given up or switched off.
    bool isWanted() const;
    /// Makes this attempt the person's own if their press asks for the same connect. False when it doesn't.
    bool join(const ConnectRequest &press);
    /// Whether the attempt has set the wish and the status, and so counts in its burst.
    bool isCommitted() const { return isCommitted_; }
    void giveUp() { isGivenUp_ = true; }

private:
    void throwIfUnwanted() const;
    Task<bool> raise();
    Task<> openKeychain();
    Task<bool> hasNetwork();
    Task<bool> yieldsToOtherVPN();
    void commit();
    Task<> clearOldTunnel();
    Task<bool> probeEntries();
    void reportConfig(const ChosenConfig &chosen) const;
    Task<> startTunnel(ChosenConfig chosen);
    void showDown();
    [[noreturn]] void fail(const std::exception_ptr &error);

    VPNManager &manager_;
    EngineWatch &engine_;
    ConnectRequest request_;
    const int generation_;
    /// The location that the person had chosen when the attempt was asked for.
    const std::optional<QString> location_;
    bool isCommitted_ = false;
    bool isGivenUp_ = false;
};
