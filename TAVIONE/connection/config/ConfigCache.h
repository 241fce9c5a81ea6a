#pragma once

#include "Platform/tasks/TaskOwner.h"

class VPNManager;

/// A copy of the account's configuration in a file, for a connect that reaches no service. It is refreshed in the
/// background; failures are only logged.
class ConfigCache {
public:
    explicit ConfigCache(VPNManager &manager) : manager_(manager) {}

    /// Gives nothing for a file that is missing or damaged.
    static std::optional<QString> read();
    static void write(const QString &config);
    static void erase();
    /// Erases the file and ends the refreshes that are under way.
    void remove();

    /// Refreshes the copy after a connect has taken the stored configuration; after one by an imported source, what is
    /// stored of that.
    void refreshConfigCacheInBackground(const std::optional<QString> &profileURL);
    /// Refreshes the copy from the service once a tunnel is up, first registering a device that has no account.
    void refreshCachedConfigAfterConnect();

private:
    Task<> refresh();
    Task<> refreshFromService();

    VPNManager &manager_;
    TaskOwner tasks_;
};
