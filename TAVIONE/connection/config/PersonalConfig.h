#pragma once

#include "TAVIONE/connection/config/AssignmentCheck.h"
#include "TAVIONE/connection/config/ConfigCache.h"
#include "TAVIONE/connection/config/RunningRules.h"
#include "TAVIONE/connection/config/ServedConfig.h"
#include "TAVIONE/connection/config/StoredConfig.h"

/// Thrown when a list of configurations holds none for the tunnel.
struct ConfigListError : std::exception {
    enum Code { empty = -2, noLink = -3 };

    explicit ConfigListError(Code code) : code(code) {}
    const char *what() const noexcept override
    {
        return code == empty ? "No configs in subscription" : "No config for protocol: trusttunnel";
    }

    Code code;
};

/// Whether a fetch was refused because the account has too many devices.
bool isDeviceLimit(const std::exception_ptr &error);

/// What a log may show of a link, or of the address of a list, whose path is a secret too.
QString loggable(const QString &source);

/// A location that the person picked, and when.
using LocationPick = std::pair<std::optional<QString>, std::optional<double>>;
/// The person's latest pick. A request compares it before and after, to see that its answer is outdated.
LocationPick latestPick();

/// Asks the service for another node, which then waits as the pending assignment. The caller has taken an ask from
/// the budget; it is given back when no verdict comes in time.
Task<std::optional<QString>> requestReplacementNode();

/// Fetches, keeps, adopts and erases the person's tunnel configuration. A fetch throws TaskCancelled in place of
/// an answer that belongs to an account which has been left since.
class PersonalConfig {
public:
    explicit PersonalConfig(VPNManager &manager);

    /// Follows the service when it moves the device to another node.
    AssignmentCheck assignment;
    /// The copy for a connect that reaches no service.
    ConfigCache cache;
    /// Keeps the running tunnel on the rules that are stored.
    RunningRules rules;
    /// Runs for a few seconds at most after a sign-in, while the account's rules are fetched. A tunnel's start waits.
    Task<> accountArrival;

    /// Asks the service for the address of the person's list, and loads the configuration from there. When the person
    /// picks a location meanwhile it asks again, so that no caller gets the one that was left.
    Task<ServedConfig> fetchVPNConfig(QString trigger);
    /// How far the latest fetchVPNConfig() came: "hop1" (the service) or "hop2" (the list).
    const std::optional<QString> &lastConfigFetchStep() const { return fetchStep_; }
    /// The location that the service last assigned in a fetchVPNConfig().
    const std::optional<QString> &lastAssignedGroup() const { return assignedGroup_; }
    /// Fetches the configuration, and tries again after failures that may pass.
    Task<ServedConfig> fetchConfigWithRetries(int attempts, QString trigger);
    /// Loads the list at this address and gives its first link.
    Task<ServedConfig> loadConfig(QString profileURL);
    /// Fetches a configuration to replace the stored one. Nothing when none is stored, or no personal one came
    /// that leads to a living node.
    Task<std::optional<QString>> fetchFreshPersonalConfig(QString label);
    /// Gets the configuration while the service channel is up, and leaves the channel. Returns why there is none, or
    /// null.
    Task<std::exception_ptr> fetchPersonalConfigThroughServiceChannel();

    /// Stores a personal configuration that came along with a sign-in.
    void personalConfigReceived(const QString &uri);

    /// Fetches the chosen location's configuration while the old tunnel still carries the request. Throws also when the
    /// node there is down.
    Task<> prefetchLocationConfig();
    std::optional<ServedConfig> takePrefetchedSwitchConfig();
    void dropPrefetchedSwitchConfig() { prefetched_.reset(); }

    /// Writes the file that the tunnel starts from, also when it rises by itself. False when the write failed.
    bool writeZuriruMarker(const QString &config, const QStringList &routes = {});
    void removeZuriruMarker();
    /// Writes the tunnel's file without starting the tunnel, and marks it as newer than any pending assignment.
    void repointZuriruMarker(const QString &config);

    /// Adopts a node that the service assigned while the tunnel ran, if that still holds.
    Task<> pendingAssignedConfigForConnect();
    /// Lowers the tunnel, asks the service for another node, and raises it there.
    Task<> leaveDeadLocation();

    /// Stops the tunnel, and erases all that could raise it again or tells of its use, for a fresh installation over an
    /// old one.
    void erasePersonalState();
    /// Erases the person's configuration, records and tunnel logs when an account is left, without switching off.
    /// The task empties the VPN profile, and tells whether it is known to be empty.
    TaskOwner::Started<bool> eraseAllTraces();
    /// Stops the tunnel, erases the person's configuration and records, and removes the system's VPN profile.
    Task<> handleAccountDeleted();

private:
    Task<ServedConfig> askForConfig(QString trigger);
    Task<> reportDeadNode(QString reason);
    void eraseRecords();
    bool mayReplaceConfig() const;

    VPNManager &manager_;
    std::optional<QString> fetchStep_, assignedGroup_;
    std::optional<ServedConfig> prefetched_;
    Seconds prefetchedAt_{};
    LocationPick prefetchedFor_;
    bool isObtaining_ = false;
    TaskOwner tasks_;
};
