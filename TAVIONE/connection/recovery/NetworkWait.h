#pragma once

#include "Platform/tasks/TaskOwner.h"
#include "Platform/time/Clock.h"
#include "TAVIONE/connection/ConnectRequest.h"

class VPNManager;

/// Handles a connect without a network: waits a moment for one, so that no entry gets the blame, and otherwise tries
/// again when the network is back.
class NetworkWait {
public:
    explicit NetworkWait(VPNManager &manager) : manager_(manager) {}

    /// The system says that there is no network.
    static bool hasNoPath();
    /// Whether the system says that there is no network, and no request has lately shown otherwise.
    bool deviceOffline() const;
    /// Forgets that a request got through: it was on another network.
    void networkChanged();
    /// Whether the service answers, which shows that there is a network: the system may be wrong, or late.
    Task<bool> askForProof();
    /// Whether any host answers outside the tunnel: the service alone may be blocked.
    static Task<bool> isUplinkThere();
    /// The uplink of a new network may come some seconds late, and so long a connect waits for it.
    bool mayUplinkCome() const;
    Task<> waitForUplink();
    /// Runs what has to precede the next attempt. The person sees "connecting", and ends it by a switch-off or a press.
    Task<> prepareNextAttempt(Task<> preparation, int generation);
    /// The kind of network ("wifi", "cellular", "wired"…) that the running series began on, else the last real one.
    QString networkKind() const;
    /// The kind of network as the memories of the entries name it: "mobile" or "wifi".
    QString currentNetworkKind() const;

    enum class Path { present, noInternet, superseded };
    Task<Path> connectWaitForPath(QString label, int generation);
    bool awaitingNetworkForConnect() const { return waits_ > 0; }

    /// Waits a moment for a missing network between two attempts, and returns how long it waited. Returns nothing when
    /// the burst is over and no attempt may follow.
    Task<std::optional<Seconds>> walkWaitForNetwork(QString label);

    /// Tells the person once that there is no network, and connects when it is back.
    void retryAfterNoNetwork(const QString &stage, const ConnectRequest &request);
    /// Whether a connect waits for the network to return.
    bool isRetryWaiting() const { return networkRetryTask_.state() != nullptr; }
    void cancelNetworkRetry() { std::exchange(networkRetryTask_, {}).cancel(); }
    /// Starts the retry that waits for the network to return. False when none is waiting, or a tunnel is active.
    bool retryNow();
    /// The running connect is the retry after the network's return.
    bool connectIsNetworkRetry = false;

private:
    Task<Seconds> waitForNetwork(int generation);
    Task<> proveNetwork();
    Task<> retryWhenBack();
    void setAwaiting(bool isAwaiting);

    VPNManager &manager_;
    std::optional<Seconds> networkProvenAt_, networkChangedAt_;
    std::optional<qint64> lastNetworkWaitMs_;
    /// Those of connects that are under way. The last one may still be ending when the next begins.
    int waits_ = 0;
    /// Is there for as long as a retry waits.
    Task<> networkRetryTask_;
    TaskOwner tasks_;
};
