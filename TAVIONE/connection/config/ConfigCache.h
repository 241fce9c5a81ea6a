#pragma once

#include "Platform/tasks/TaskOwner.h"

class VPNManager;

/// A copy of the person's configuration in a file, for a connect that reaches no service. It is refreshed in the
/// background; failures are only logged.
class ConfigCache {
public:
    explicit ConfigCache(VPNManager &manager) : manager_(manager) {}

    static std::optional<QString> read();
    static void write(const QString &config);
    static void erase();
    /// Also ends the refreshes that are under way.
    void remove();

    /// For a connect that took a stored configuration: asks the source of that one.
    void refreshConfigCacheInBackground(const std::optional<QString> &profileURL);
    /// For a tunnel that has come up. Registers a device that has no account yet.
    void refreshCachedConfigAfterConnect();

private:
    Task<> refreshFromSource(std::optional<QString> profileURL);
    Task<> refreshFromService();

    VPNManager &manager_;
    TaskOwner tasks_;
};
