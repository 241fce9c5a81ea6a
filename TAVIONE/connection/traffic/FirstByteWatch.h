#pragma once

#include "TAVIONE/connection/reports/ConnectReporter.h"

/// Gives one verdict on each tunnel that comes up, by its byte counts: usable, no traffic, or dropped early. A usable
/// one is watched a little longer, until its entry has proved good.
class FirstByteWatch {
public:
    explicit FirstByteWatch(VPNManager &manager) : manager_(manager) {}

    /// Watches the tunnel that has just come up. `since` is the start of its attempt in seconds since 1970; one that
    /// others raised has none.
    void start(std::optional<double> since);
    void cancel() { tasks_.cancelAll(); }

    /// Begins a result for the tunnel that has just come up, with its host, its trigger and the time so far.
    static ConnectReporter::Result resultFor(VPNManager &manager, std::optional<double> since);

private:
    struct Watch;

    Task<> run(Watch watch, int generation);
    Task<bool> look(Watch *watch);
    Task<> confirmEntry(Watch *watch);
    void report(const Watch &watch, const QString &verdict, const std::optional<QString> &reason,
                QJsonObject fields = {});
    bool isProvedByCheck() const;
    bool isConnected() const;

    VPNManager &manager_;
    TaskOwner tasks_;
};
