#pragma once

#include "TAVIONE/connection/config/AssignmentCheck.h"
#include "TAVIONE/connection/config/ConfigCache.h"
#include "TAVIONE/connection/config/ServedConfig.h"
#include "TAVIONE/connection/config/StoredConfig.h"

/// A list of configurations that holds none for the tunnel.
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

/// The person's latest choice of a location. An answer to a request from before it is that of the old location.
std::pair<std::optional<QString>, std::optional<double>> latestPick();

/// Spends an ask that was taken from the budget, and gives it back when no verdict comes in time. The node that the
/// service names waits as the pending assignment.
Task<std::optional<QString>> requestReplacementNode();

/// Fetches, keeps, adopts and erases the person's tunnel configuration. A fetch throws TaskCancelled in place of
/// an answer that belongs to an account which has been left since.
class PersonalConfig {
public:
    explicit PersonalConfig(VPNManager &manager);

    /// Moves that the service makes.
    AssignmentCheck assignment;
    /// The copy for a connect that reaches no service.
    ConfigCache cache;

    /// Asks the service, and then the list that it names.
    Task<ServedConfig> fetchVPNConfig(QString trigger);
    /// How far the latest such fetch came: "hop1" or "hop2".
    const std::optional<QString> &lastConfigFetchStep() const { return fetchStep_; }
    /// The location that the service has last assigned in such a fetch.
    const std::optional<QString> &lastAssignedGroup() const { return assignedGroup_; }
    /// Tries again after failures that may pass.
    Task<ServedConfig> fetchConfigWithRetries(int attempts, QString trigger);
    /// The first link of the list at this address.
    Task<ServedConfig> loadConfig(QString profileURL);
    /// Nothing when there is no stored one to replace, or no personal one came.
    Task<std::optional<QString>> fetchFreshPersonalConfig(QString label);
    /// Gets the configuration while the service channel is up, and leaves the channel. False when there is none.
    Task<bool> fetchPersonalConfigThroughServiceChannel();

    /// One that came along with a sign-in.
    void personalConfigReceived(const QString &uri);

    /// Fetches the chosen location's configuration while the old tunnel still carries the request.
    Task<> prefetchLocationConfig();
    std::optional<ServedConfig> takePrefetchedSwitchConfig();
    void dropPrefetchedSwitchConfig() { prefetched_.reset(); }

    /// The file that the tunnel starts from, also when it rises by itself. False when it stays as it was.
    bool writeZuriruMarker(const QString &config, const QStringList &routes = {});
    void removeZuriruMarker();
    /// Writes the file for a tunnel that is not started now, and tells the tunnel that it is the newest word.
    void repointZuriruMarker(const QString &config);

    /// Adopts a node that the service assigned while the tunnel ran, if that still holds.
    void pendingAssignedConfigForConnect();
    /// Lowers the tunnel, asks the service for another node, and raises it there.
    Task<> leaveDeadLocation();

    /// Takes in changed DNS servers or rules, with a reconnect if the tunnel is up. False when that failed.
    Task<bool> reconnectForProtectionChange();
    Task<> refreshEntryDNSOnceIfMissing();
    /// For a tunnel that has come up: a later change of its rules calls for a reconnect.
    void noteTunnelRules();

    /// For a sign-out: stops the tunnel, and removes all that could raise it again or tells of its use.
    void erasePersonalState();
    /// The same without the stop, for a switch of account: that is no switch-off by the person.
    void eraseAllTraces();
    /// Removes the system's profile too.
    Task<> handleAccountDeleted();

private:
    bool runsOnOldResolvers() const;
    Task<> reportDeadNode(QString reason);
    void eraseRecords();
    bool mayReplaceConfig() const;

    VPNManager &manager_;
    std::optional<QString> fetchStep_, assignedGroup_;
    std::optional<ServedConfig> prefetched_;
    Seconds prefetchedAt_{};
    bool isObtaining_ = false;
    bool entryDNSRefreshTried_ = false;
    QString tunnelRules_;
    /// Unknown until a start has been noted.
    std::optional<QStringList> tunnelResolvers_;
    TaskOwner tasks_;
};
