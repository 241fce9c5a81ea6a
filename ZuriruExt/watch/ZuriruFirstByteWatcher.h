#pragma once

#include "Platform/time/Clock.h"
#include "Platform/vpn/TunnelValues.h"

/// Judges a new tunnel by the bytes that come in through it: it leaves the application a ZuriruConnectResult, and
/// confirms the entry as good once it has carried more for a while.
class ZuriruFirstByteWatcher {
public:
    /// `startedUptime` is when the start began.
    ZuriruFirstByteWatcher(QString host, Seconds startedUptime);
    ZuriruFirstByteWatcher(const ZuriruFirstByteWatcher &) = delete;

private:
    void sample();
    void judgeFirstBytes();
    void judgeEntry();
    void record(const QString &result, const std::optional<QString> &reason) const;
    qint64 received() const { return qint64(last_.receivedBytes - baseline_.receivedBytes); }

    QString host_;
    Seconds startedUptime_;
    Seconds armedUptime_;
    Seconds timeout_;
    TunnelTraffic baseline_;
    TunnelTraffic last_;
    bool isUsable_ = false;
    Timer timer_;
};
