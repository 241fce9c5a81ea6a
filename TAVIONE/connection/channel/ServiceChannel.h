#pragma once

#include "TAVIONE/connection/channel/ChannelDeadline.h"
#include "TAVIONE/connection/channel/ChannelInsurance.h"

#include <QJsonObject>

class VPNManager;

/// The tunnel on the built-in service account, which reaches the service where that is blocked. It is a means to
/// the person's own configuration: this room keeps its marks and its deadline, and leaves it as soon as it can.
class ServiceChannel {
public:
    explicit ServiceChannel(VPNManager &manager) : insurance(manager), manager_(manager), deadline_(manager) {}

    ChannelInsurance insurance;

    /// The tunnel that starts or runs is the service account's, as far as this process knows.
    bool isOnBundledServiceAccount() const { return isOnBundledServiceAccount_; }
    /// Whether the state shared by all processes marks the channel as up: "bundleCredActive", or the configuration in
    /// "vpn_config.json".
    static bool isMarked();
    bool isOnServiceChannel() const { return isOnBundledServiceAccount_ || isMarked(); }
    /// All that the channel for a lost configuration carries; empty for any other tunnel.
    const QStringList &routes() const { return routes_; }
    /// Whether none of the person's traffic goes through the tunnel.
    bool carriesOnlyTheService() const { return !routes_.isEmpty(); }

    /// Begins a run of the channel if the configuration about to start is the service account's; else ends any run.
    void evaluateServiceChannel(const QString &config, bool configLost);
    /// Works out whether a tunnel that was found running is the channel, and if so arms its deadline.
    void rehydrateServiceChannelState();
    /// Sends the service's requests to its literal address, until the marks are cleared.
    static void useDirectAddress();
    /// Fetches the person's lost configuration through the channel just started; failing that, lowers the channel and
    /// asks the person. Returns at once.
    void recoverLostConfig();

    // These four do nothing unless the tunnel is on the service channel.
    /// Closes the channel after the status became disconnected, unless a connect has begun meanwhile.
    void tunnelWentDown();
    /// Closes the channel when the person switches off. Call it before the tunnel is stopped.
    void personSwitchedOff();
    /// Leaves the channel for the person's own configuration, or disconnects without one. True when this call closed
    /// it.
    Task<bool> closeServiceChannel(QString reason);
    Task<> switchLiveZuriruToPersonal();

    /// Makes `personalConfig`, or the imported source, the one that on-demand raises, and clears the marks unless the
    /// channel is still live.
    void clearServiceChannelMarks(const QString &personalConfig);
    /// Forgets the channel without a word: flag, marks, deadline, direct address, and its document in the profile.
    void forget();

    // Called by ChannelDeadline, ChannelInsurance and AutoConnect.
    /// The stored configuration, or else one made of the stored entries.
    std::optional<QString> personalConfig() const;
    /// Takes the running tunnel to be the channel, when only the marks say so.
    void assumeOnChannel() { isOnBundledServiceAccount_ = true; }
    void reportStillActive() const;

private:
    void beginRun(const QString &config, bool configLost);
    void endRun();
    void leaveToNextStart(const std::optional<QString> &personalConfig) const;
    QJsonObject withSessionId(QJsonObject context) const;
    QJsonObject runContext() const;
    QJsonObject closeContext() const;
    Task<bool> switchToClose();
    Task<> refreshEntriesOnServiceChannel(QString reason);
    Task<> fetchLostConfig(int generation);

    VPNManager &manager_;
    bool isOnBundledServiceAccount_ = false;
    QStringList routes_;
    bool isClosing_ = false;
    QString bundleSessionSid_;
    /// The uptime at which the channel's current run began.
    std::optional<Seconds> bundleSessionStartedAt_;
    ChannelDeadline deadline_;
    TaskOwner tasks_;
};
