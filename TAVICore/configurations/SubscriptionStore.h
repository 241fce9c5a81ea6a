#pragma once

#include "Platform/tasks/Task.h"
#include "Platform/values/Published.h"
#include "TAVICore/configurations/StoredSubscription.h"
#include "TAVICore/usage/Usage.h"

/// Posted when a stored source has changed.
struct SubscriptionUpdated {};

/// The person's sources of tunnel configurations, and the configurations that they pasted in themselves.
/// Several instances of the application may change them at once.
class SubscriptionStore {
public:
    SubscriptionStore();
    static SubscriptionStore &shared();

    /// In the order in which they were added.
    const Published<QList<StoredSubscription>> &subscriptions();
    std::optional<StoredSubscription> getProtectedSubscription();
    QList<StoredSubscription> getImportedSubscriptions();
    bool subscriptionExists(const QString &url);

    StoredSubscription addSubscription(const QString &url, const QString &name, bool isProtected, bool isBundled);
    /// Replaces the one with the same id, if there is one, and posts SubscriptionUpdated.
    void updateSubscription(const StoredSubscription &subscription);
    /// Stores what a source has given, and nothing else of that copy. False when it is gone, or has another address
    /// by now.
    bool storeConfigs(const StoredSubscription &source, const QStringList &configs);
    /// Refuses a protected one.
    void removeSubscription(const QString &id);
    /// Fetches what the sources give now, and asks the service for the account's own where it isn't known.
    /// Sources that don't answer stay as they are.
    Task<> refreshSubscriptionFromServer();
    /// Fetches what the sources with this address give now. Those that don't answer stay as they are.
    Task<> refresh(QString url);

    QStringList getThirdPartyConfigs() const;
    void addThirdPartyConfig(const QString &config);
    void clearThirdPartyConfigs();

    /// Whether the person had a configuration of their own since the last reset. If it is gone all the same,
    /// the storage is at fault.
    bool hasPersonalConfigOnRecord() const;
    /// Keeps the sources and forgets what they gave.
    void clearCachedConfigs();
    /// Forgets all sources and what they gave, for another account or to begin anew.
    void clearAllForCacheReset();

    /// The token in the address of a source of the service: ".../subscription/TOKEN".
    static std::optional<QString> extractConfigToken(const QString &url);
    /// The name that an address brings along: "...#NAME".
    static std::optional<QString> extractDisplayName(const QString &url);

    /// What was last shown of the account's usage.
    std::optional<VPNUsageStats> currentUsageStats;
    /// What the service last said of the use of each source, by the source's id.
    QMap<QString, ConfigOwnerSubscriptionResponse> configOwnerCache;
    void saveConfigOwnerCache();

private:
    Task<> locateOwnSource();
    void load();
    void change(const std::function<bool(QList<StoredSubscription> &)> &edit);

    Published<QList<StoredSubscription>> subscriptions_;
    QByteArray loaded_;
};
