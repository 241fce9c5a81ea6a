#pragma once

#include "Platform/tasks/TaskOwner.h"

class VPNManager;

/// Ends a run of the service channel after five minutes: on the person's own configuration if one can be had, and
/// otherwise by cutting the tunnel and telling them.
class ChannelDeadline {
public:
    explicit ChannelDeadline(VPNManager &manager) : manager_(manager) {}

    void arm();
    void cancel() { poll_.cancel(); }

private:
    Task<> poll();
    Task<> handleDeadline();
    Task<> cut(std::exception_ptr error);

    VPNManager &manager_;
    Task<> poll_;
    TaskOwner tasks_;
};
