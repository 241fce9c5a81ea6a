/*
 * Keeps the sources of tunnel configurations in the settings and refreshes them over the network.
 * Readers go through subscriptions(), which has load() take in what the settings hold now; edits
 * of sources go through change(), which reads, edits and writes in one transaction. subscriptions_
 * is the published list and loaded_ the bytes that it matches. A full refresh first locates the
 * account's own source, then fetches each list and hands the result to storeConfigs(). Pasted
 * configurations have a key of their own, and a marker file notes that a personal configuration
 * was once stored.
 */
#include "TAVICore/configurations/SubscriptionStore.h"

#include "Platform/defaults/Defaults.h"
#include "Platform/files/Files.h"
#include "Platform/json/Json.h"
#include "Platform/time/Clock.h"
#include "Platform/values/Messages.h"
#include "Platform/world/World.h"
#include "TAVICore/api/APIError.h"
#include "TAVICore/brand/BrandNames.h"
#include "TAVICore/configurations/SubscriptionAPI.h"
#include "TAVICore/connection/VPNConfigAPI.h"
#include "TAVICore/credentials/KeychainHelper.h"
#include "TAVICore/log/AppLogger.h"
#include "TAVICore/tunnel/ConfigLink.h"
#include "TAVICore/tunnel/TunnelRecords.h"

static constexpr auto subscriptionsKey = "storedSubscriptions";
static constexpr auto thirdPartyKey = "thirdPartyConfigs";
static constexpr auto ownersKey = "configOwnerCache";

namespace {

/// Lies outside of the settings, so that it tells of them when they are lost.
QString personalConfigMarker()
{
    return Files::shared().library() + "/tavi-personal-config.marker";
}

/// Whether an address leads to configurations, and isn't one itself.
bool isList(const QString &url)
{
    return url.startsWith("https://") || url.startsWith("http://");
}

} // namespace

// A missing or unreadable cache of owners starts empty. The sources aren't read here but at the
// first call that needs them.
SubscriptionStore::SubscriptionStore()
    : configOwnerCache(tryDecode<decltype(configOwnerCache)>(Defaults::standard().get(ownersKey, QByteArray()))
                           .value_or(decltype(configOwnerCache)()))
{
}

SubscriptionStore &SubscriptionStore::shared()
{
    return World::shared<SubscriptionStore>();
}

const Published<QList<StoredSubscription>> &SubscriptionStore::subscriptions()
{
    // Checks the settings at each call, so that what was written there by other means is seen too.
    load();
    return subscriptions_;
}

std::optional<StoredSubscription> SubscriptionStore::getProtectedSubscription()
{
    // The result is a copy; a change to it counts only after updateSubscription(), as in
    // locateOwnSource().
    const auto &all = subscriptions().get();
    const auto found = std::ranges::find_if(all, &StoredSubscription::isProtected);
    return found == all.end() ? std::nullopt : std::optional(*found);
}

QList<StoredSubscription> SubscriptionStore::getImportedSubscriptions()
{
    auto imported = subscriptions().get();
    imported.removeIf(std::mem_fn(&StoredSubscription::isProtected));
    return imported;
}

bool SubscriptionStore::subscriptionExists(const QString &url)
{
    // Compares the text exactly: the same address with a slash added at its end is another one.
    return std::ranges::count(subscriptions().get(), url, &StoredSubscription::url) > 0;
}

StoredSubscription SubscriptionStore::addSubscription(const QString &url, const QString &name, bool isProtected,
                                                      bool isBundled)
{
    // Doesn't look for duplicates: an address may be stored twice under different ids. lastUpdated
    // is the time of adding, although there are no configurations yet.
    const StoredSubscription added{
        .id = QUuid::createUuid().toString(QUuid::WithoutBraces).toUpper(),
        .name = name,
        .url = url,
        .isProtected = isProtected,
        .lastUpdated = Clock::shared().date(),
        .isBundled = isBundled,
    };
    change([&](auto &all) {
        all << added;
        return true;
    });
    AppLogger::subscription.info("SubscriptionStore added subscription: %s (protected=%s, bundled=%s)", name,
                                 isProtected, isBundled);
    return added;
}

void SubscriptionStore::updateSubscription(const StoredSubscription &subscription)
{
    // Replaces the whole record with the same id, so start from a fresh copy or newer fields are
    // lost. An unknown id changes nothing.
    change([&](auto &all) {
        const auto old = std::ranges::find(all, subscription.id, &StoredSubscription::id);
        if (old == all.end())
            return false;
        *old = subscription;
        post(SubscriptionUpdated{});
        return true;
    });
}

bool SubscriptionStore::storeConfigs(const StoredSubscription &source, const QStringList &configs)
{
    // `source` dates from before a download. If it has since been removed or given another
    // address, the configurations no longer belong to it and are dropped.
    const auto &all = subscriptions().get();
    const auto current = std::ranges::find(all, source.id, &StoredSubscription::id);
    if (current == all.end() || current->url != source.url)
        return false;
    // Starts from the stored record and not from `source`, which keeps a name that was changed
    // during the download.
    auto refreshed = *current;
    refreshed.configStrings = configs;
    refreshed.lastUpdated = Clock::shared().date();
    updateSubscription(refreshed);
    return true;
}

void SubscriptionStore::removeSubscription(const QString &id)
{
    change([&](auto &all) {
        const auto found = std::ranges::find(all, id, &StoredSubscription::id);
        if (found == all.end())
            return false;
        if (found->isProtected) {
            AppLogger::subscription.error("SubscriptionStore cannot remove protected subscription");
            return false;
        }
        AppLogger::subscription.info("SubscriptionStore removed subscription: %s", found->name);
        // No tunnel is to be raised again on what the person has removed.
        if (found->url == ImportedSource::stored())
            ImportedSource::note({});
        // Comes last, since erasing makes `found` invalid and its name and address are read above.
        all.erase(found);
        return true;
    });
}

Task<> SubscriptionStore::refreshSubscriptionFromServer()
{
    // An APIError while locating the account's source must not keep the known sources from being
    // refreshed.
    try {
        co_await locateOwnSource();
    } catch (const APIError &error) {
        AppLogger::subscription.error("SubscriptionStore failed to locate the account's source: %s", error.what());
    }
    // Goes through a copy, as the stored list may change while a download is awaited.
    for (const auto sources = subscriptions().get(); const auto &source : sources)
        co_await refresh(source.url);
}

Task<> SubscriptionStore::refresh(QString url)
{
    // The person may have imported the account's own before the service named it.
    auto sources = subscriptions().get();
    // Keeps every source with this address, so one download serves both the account's own and an
    // imported twin.
    sources.removeIf([&](const StoredSubscription &source) { return source.url != url; });
    // A source whose address is itself a configuration has nothing to download.
    if (sources.isEmpty() || !isList(url))
        co_return;
    try {
        const auto configs = co_await api::fetchSubscriptionConfigs(url);
        // An empty list leaves the earlier configurations in place. storeConfigs() checks each
        // source again, as these copies are older than the download.
        for (const auto &source : std::as_const(sources)) {
            if (!configs.isEmpty())
                storeConfigs(source, configs);
        }
    } catch (const APIError &error) {
        AppLogger::subscription.error("SubscriptionStore failed to refresh %s: %s", sources[0].name, error.what());
    }
}

Task<> SubscriptionStore::locateOwnSource()
{
    const auto known = getProtectedSubscription();
    // Asks the service only when signed in, and only while the own source is absent or its address
    // isn't a list.
    if (!KeychainHelper::shared().getToken() || (known && isList(known->url)))
        co_return;
    const auto config = co_await api::fetchVPNConfig();
    if (!config.subscriptionUrl || !KeychainHelper::shared().getToken()) // signed out meanwhile
        co_return;
    // Looked up again, since `known` is from before the wait. An existing source keeps its id and
    // only gets the new address, so no second protected one is added.
    if (auto own = getProtectedSubscription()) {
        own->url = *config.subscriptionUrl;
        updateSubscription(*own);
    } else {
        addSubscription(*config.subscriptionUrl, brandTitle(), true, false);
    }
}

QStringList SubscriptionStore::getThirdPartyConfigs() const
{
    return Defaults::standard().get(thirdPartyKey, QStringList());
}

void SubscriptionStore::addThirdPartyConfig(const QString &config)
{
    // Reads and writes in one update, so that a configuration added at the same time isn't lost.
    // One that is already there keeps its place and isn't repeated.
    Defaults::standard().update<QStringList>(thirdPartyKey, [&](const auto &known) {
        auto configs = known.value_or(QStringList());
        if (!configs.contains(config))
            configs << config;
        return configs;
    });
}

void SubscriptionStore::clearThirdPartyConfigs()
{
    Defaults::standard().remove(thirdPartyKey);
}

bool SubscriptionStore::hasPersonalConfigOnRecord() const
{
    // Stays true after clearCachedConfigs(), which empties the links but leaves the marker.
    return QFile::exists(personalConfigMarker());
}

void SubscriptionStore::clearCachedConfigs()
{
    // The sources themselves remain, so a refresh can fill them again.
    change([](auto &all) {
        for (auto &subscription : all)
            subscription.configStrings.clear();
        return true;
    });
}

void SubscriptionStore::clearAllForCacheReset()
{
    // Takes the protected source too, which removeSubscription() refuses to do.
    change([](auto &all) {
        all.clear();
        return true;
    });
    clearThirdPartyConfigs();
    ImportedSource::note({});
    currentUsageStats.reset();
    configOwnerCache.clear();
    saveConfigOwnerCache();
    // Goes after the list is emptied: change() writes the marker anew as long as a protected
    // source holds a personal configuration.
    Files::remove(personalConfigMarker());
    AppLogger::subscription.info("SubscriptionStore: wiped all caches for reset");
}

void SubscriptionStore::saveConfigOwnerCache()
{
    // Changes to configOwnerCache are stored by this call, not when they are made.
    Defaults::standard().set(ownersKey, encode(configOwnerCache));
}

std::optional<QString> SubscriptionStore::extractConfigToken(const QString &url)
{
    constexpr auto shortest = 10;
    const auto parts = QUrl(url).path().split('/', Qt::SkipEmptyParts);
    // The token follows "subscription": "/api/subscription/abcdef123456" gives its 12 characters.
    // If nothing follows, value() gives an empty string, which is too short.
    const QString token = parts.value(parts.indexOf("subscription") + 1);
    // contains() is needed because a missing "subscription" makes the index -1 + 1 = 0, which
    // would pick the first part of the path.
    return parts.contains("subscription") && token.size() >= shortest ? std::optional(token) : std::nullopt;
}

std::optional<QString> SubscriptionStore::extractDisplayName(const QString &url)
{
    // Decoded by hand so that broken text can be noticed: "#Caf%C3%A9" gives "Café", while
    // "#Caf%E9" isn't UTF-8 and stays "Caf%E9".
    const QString encoded = QUrl(url).fragment(QUrl::FullyEncoded);
    const auto name = QByteArray::fromPercentEncoding(encoded.toUtf8());
    if (name.isEmpty())
        return {};
    return QUtf8StringView(name).isValidUtf8() ? QString::fromUtf8(name) : encoded;
}

void SubscriptionStore::load()
{
    const auto stored = Defaults::standard().get(subscriptionsKey, QByteArray());
    // Unchanged bytes are neither decoded nor published again.
    if (stored == loaded_)
        return;
    loaded_ = stored;
    subscriptions_ = tryDecodeEntries<StoredSubscription>(stored);
}

void SubscriptionStore::change(const std::function<bool(QList<StoredSubscription> &)> &edit)
{
    Defaults::standard().transaction([&] {
        // Must run inside the transaction, so that the edit builds on what is stored now and not
        // on an older list.
        load();
        // The edit works on a copy; when it returns false the copy is dropped and nothing is
        // written or published.
        auto all = subscriptions_.get();
        if (!edit(all))
            return;
        // Remembers the very bytes it writes, so the next load() doesn't decode them again.
        loaded_ = encode(all);
        Defaults::standard().set(subscriptionsKey, loaded_);
        subscriptions_ = all;
        const auto isPersonal = [](const StoredSubscription &subscription) {
            return subscription.isProtected && std::ranges::any_of(subscription.configStrings, isPersonalConfig);
        };
        // The marker is an empty file whose existence alone counts. It is only ever added here, so
        // it outlasts the configuration that caused it.
        if (std::ranges::any_of(all, isPersonal) && !hasPersonalConfigOnRecord())
            Files::replace(personalConfigMarker(), {});
    });
}
