#pragma once

#include "Platform/tasks/TaskOwner.h"
#include "Platform/time/Clock.h"
#include "TAVIONE/connection/ConnectRequest.h"

class VPNManager;

/// A connect without a network: waits a moment for one, so that no entry gets the blame, and else tries again
/// when it is back.
class NetworkWait {
public:
    explicit NetworkWait(VPNManager &manager) : manager_(manager) {}

    /// The system says that there is no network.
    static bool hasNoPath();
    /// And no request has lately shown otherwise.
    bool deviceOffline() const;
    /// The system has changed its word: an earlier answer proves nothing against that.
    void forgetProof() { networkProvenAt_.reset(); }
    /// "wifi", "cellular", "wired"…: that of the running series, else the last real one.
    QString networkKind() const;
    /// As the memories of the entries know it: "mobile" or "wifi".
    QString currentNetworkKind() const;

    enum class Path { present, noInternet, superseded };
    Task<Path> connectWaitForPath(QString label, int generation);
    bool awaitingNetworkForConnect() const { return awaitingNetworkForConnect_; }

    /// How long it waited; nothing when the burst is over, and no attempt may follow.
    Task<std::optional<Seconds>> walkWaitForNetwork(QString label);
    /// After an attempt that ended without a network. Whether the burst may go on.
    Task<bool> handlePathlessCut(std::optional<qint64> entryId);

    /// Tells the person, once, and connects with the request's source when the network is back.
    void retryAfterNoNetwork(const QString &stage, const ConnectRequest &request);
    void cancelNetworkRetry();
    /// The network is back. Whether a retry was waiting for that; it connects now.
    bool retryNow();
    /// The running connect is such a retry.
    bool connectIsNetworkRetry = false;

private:
    Task<Seconds> waitForNetwork(int generation);
    Task<> proveNetwork();
    Task<> askForProof();
    Task<> retryWhenBack();

    VPNManager &manager_;
    std::optional<Seconds> networkProvenAt_;
    std::optional<qint64> lastNetworkWaitMs_;
    bool awaitingNetworkForConnect_ = false;
    std::optional<ConnectRequest> waitingRequest_;
    Task<> networkRetryTask_;
    TaskOwner tasks_;
};
