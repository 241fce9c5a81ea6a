#pragma once

#include "Platform/tasks/TaskOwner.h"
#include "Platform/time/Clock.h"

#include <QJsonObject>

class ChannelDeadline;
class ChannelInsurance;
class VPNManager;

/// The tunnel on the built-in service account, which reaches the service where that is blocked. It is a means to
/// the person's own configuration: this room keeps its marks and its deadline, and leaves it as soon as it can.
class ServiceChannel {
public:
    explicit ServiceChannel(VPNManager &manager);
    ~ServiceChannel();

    /// The tunnel that starts or runs is the service account's, as far as this process knows.
    bool isOnBundledServiceAccount() const { return isOnBundledServiceAccount_; }
    /// What all processes see says so: "bundleCredActive", or the configuration in "vpn_config.json".
    static bool isMarked();
    bool isOnServiceChannel() const { return isOnBundledServiceAccount_ || isMarked(); }

    /// For every configuration that is about to be started.
    void evaluateServiceChannel(const QString &config, bool configLost);
    /// For a tunnel that was found running.
    void rehydrateServiceChannelState();
    /// Sends the service's requests to its literal address, until the marks are cleared.
    static void useDirectAddress();
    /// After the start of a channel that was raised because the person's configuration was lost: fetches that, or
    /// lowers the channel and asks the person. Returns at once.
    void recoverLostConfig();

    // Each does nothing off the channel.
    /// The status became disconnected.
    void tunnelWentDown();
    /// The person switches off; before the tunnel is stopped.
    void personSwitchedOff();
    /// True when this call closed it.
    Task<bool> closeServiceChannel(QString reason);
    Task<> switchLiveZuriruToPersonal();

    /// Makes this the configuration that on-demand raises. The marks stay for as long as the channel is live.
    void clearServiceChannelMarks(const QString &personalConfig);
    /// Forgets the channel without a word: flag, marks, deadline and direct address.
    void forget();

    /// Gets a personal configuration if there is none, and moves on-demand and the live tunnel onto it.
    Task<> foregroundInsurance(bool clearFetchCooldown);
    void clearFetchCooldown();
    /// The service asks for a reset. Answers "already_had_config", "installed" or "fetch_failed".
    Task<QString> forceRecoverConfig();

    // For its deadline and its insurance.
    /// The stored configuration, or else one made of the stored entries.
    std::optional<QString> personalConfig() const;
    /// For a tunnel that is up, and that only the marks give away.
    void assumeOnChannel() { isOnBundledServiceAccount_ = true; }
    void reportStillActive() const;

private:
    void beginRun(const QString &generationTag, bool configLost);
    QJsonObject withSessionId(QJsonObject context) const;
    QJsonObject runContext() const;
    QJsonObject closeContext() const;
    Task<bool> switchToClose();
    Task<> refreshEntriesOnServiceChannel(QString reason);
    Task<> fetchLostConfig(int generation);

    VPNManager &manager_;
    bool isOnBundledServiceAccount_ = false;
    bool isClosing_ = false;
    QString bundleSessionSid_;
    /// In uptime.
    std::optional<Seconds> bundleSessionStartedAt_;
    const std::unique_ptr<ChannelDeadline> deadline_;
    const std::unique_ptr<ChannelInsurance> insurance_;
    TaskOwner tasks_;
};
