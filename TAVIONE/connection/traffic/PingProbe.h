#pragma once

#include "Platform/tasks/TaskOwner.h"

class VPNManager;

/// Times a handshake through the tunnel every ten seconds, for the screens. Five failures in a row on a device that
/// has a network count as a drop; a few such drops with no answer between them end the connection.
class PingProbe {
public:
    explicit PingProbe(VPNManager &manager) : manager_(manager) {}

    /// Starts the probing anew; it ends by itself with the tunnel.
    void run();
    void stop();
    void forgetMuteTunnels() { muteTunnels_ = 0; }

private:
    Task<> probe();
    void giveUpTunnel();

    VPNManager &manager_;
    /// How many tunnels were given up since the last answer.
    int muteTunnels_ = 0;
    TaskOwner tasks_;
};
