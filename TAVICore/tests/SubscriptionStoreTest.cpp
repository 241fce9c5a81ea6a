#include "TAVICore/configurations/SubscriptionStore.h"
#include "Platform/defaults/Defaults.h"
#include "Platform/process/Program.h"
#include "Platform/testing/OtherProcess.h"
#include "Platform/testing/TestWorld.h"
#include "Platform/values/Messages.h"
#include "TAVICore/credentials/KeychainHelper.h"
#include "TAVICore/testing/ServiceTest.h"

#include <gtest/gtest.h>

#include <QJsonArray>
#include <QJsonObject>

TEST(SubscriptionStoreTest, AddsChangesAndRemovesSources)
{
    TestWorld world;
    auto &store = SubscriptionStore::shared();
    int updates = 0;
    const auto observer = observe<SubscriptionUpdated>([&] { ++updates; });

    const auto own = store.addSubscription("https://service.example/own", "Own", true, false);
    auto imported = store.addSubscription("https://other.example/list", "Other", false, false);
    EXPECT_EQ(store.getProtectedSubscription(), own);
    EXPECT_EQ(store.getImportedSubscriptions(), QList{imported});
    EXPECT_TRUE(store.subscriptionExists("https://other.example/list"));
    EXPECT_FALSE(store.subscriptionExists("https://Other.example/list"));

    imported.configStrings = {"tt://a", "tt://b"};
    store.updateSubscription(imported);
    store.updateSubscription({.id = "unknown"});
    settle();
    EXPECT_EQ(updates, 1);
    EXPECT_EQ(store.subscriptions().get(), QList({own, imported}));

    store.clearCachedConfigs();
    EXPECT_TRUE(store.getImportedSubscriptions().value(0).configStrings.isEmpty());
    store.removeSubscription(own.id);
    store.removeSubscription(imported.id);
    EXPECT_EQ(store.subscriptions().get(), QList{own});
}

TEST(SubscriptionStoreTest, RemembersThatThePersonHadAConfigurationOfTheirOwn)
{
    TestWorld world;
    Program::shared().settings["ServiceAccountMarkers"] = QJsonArray{"service-user"};
    auto &store = SubscriptionStore::shared();
    auto own = store.addSubscription("tt://service-user:x@host", "Own", true, true);
    const auto give = [&](const QString &config) {
        own.configStrings = {config};
        store.updateSubscription(own);
        return store.hasPersonalConfigOnRecord();
    };
    EXPECT_FALSE(give("tt://service-user:x@host"));
    EXPECT_TRUE(give("trusttunnel://ann:x@host"));
    EXPECT_TRUE(give("tt://service-user:x@host"));

    store.addThirdPartyConfig("tt://pasted");
    store.addThirdPartyConfig("tt://pasted");
    EXPECT_EQ(store.getThirdPartyConfigs(), QStringList("tt://pasted"));
    store.configOwnerCache[own.id].ownerEmail = "ann@example.org";
    store.saveConfigOwnerCache();
    EXPECT_EQ(SubscriptionStore().configOwnerCache[own.id].ownerEmail, "ann@example.org");
    store.clearAllForCacheReset();
    EXPECT_TRUE(SubscriptionStore().configOwnerCache.isEmpty());
    EXPECT_FALSE(store.hasPersonalConfigOnRecord());
    EXPECT_TRUE(store.subscriptions()->isEmpty());
    EXPECT_TRUE(store.getThirdPartyConfigs().isEmpty());
}

class SubscriptionRefreshTest : public ServiceTest {};

TEST_F(SubscriptionRefreshTest, FetchesAllSourcesAndFindsTheAccountsOwn)
{
    auto &store = SubscriptionStore::shared();
    const auto list = [this](const QString &path) { return service.url(path, "api.example"); };
    service.answer = [&](const Request &request) -> TestAnswer {
        if (request.url.endsWith("/vpn/config"))
            return {.body = QString(R"({"success": true, "subscriptionUrl": "%1"})").arg(list("/own")).toUtf8()};
        if (request.url == "/own")
            return {.body = "tt://ann:x@one\ntt://ann:x@two\n"};
        return {.status = request.url == "/empty" ? 200 : 503};
    };
    auto stale = store.addSubscription(list("/gone"), "Gone", false, false);
    stale.configStrings = {"tt://kept"};
    store.updateSubscription(stale);
    stale = store.addSubscription(list("/empty"), "Empty", false, false);
    stale.configStrings = {"tt://kept"};
    store.updateSubscription(stale);

    store.addSubscription(list("/own"), "Imported before it is known as the account's", false, false);

    // Nobody is signed in, so there is no source to ask for.
    await(store.refreshSubscriptionFromServer());
    EXPECT_EQ(store.getProtectedSubscription(), std::nullopt);

    KeychainHelper::shared().saveToken("token");
    world.advance(60s);
    await(store.refreshSubscriptionFromServer());
    const auto own = store.getProtectedSubscription().value_or(StoredSubscription());
    EXPECT_EQ(own.url, list("/own"));
    EXPECT_EQ(own.configStrings, QStringList({"tt://ann:x@one", "tt://ann:x@two"}));
    EXPECT_TRUE(store.hasPersonalConfigOnRecord());
    for (const auto &imported : store.getImportedSubscriptions())
        EXPECT_EQ(imported.configStrings, imported.url == own.url ? own.configStrings : QStringList("tt://kept"));
}

TEST(SubscriptionStoreTest, ReadsTokenAndNameFromAnAddress)
{
    struct {
        const char *url;
        std::optional<QString> token;
        std::optional<QString> name;
    } const cases[] = {
        {"https://a.example/api/vpn/subscription/0123456789?x=1#My%20VPN", "0123456789", "My VPN"},
        {"https://a.example/subscription/012345678#", std::nullopt, std::nullopt},
        {"https://a.example/subscription", std::nullopt, std::nullopt},
        {"https://a.example/0123456789/list#%FF", std::nullopt, "%FF"},
        {"", std::nullopt, std::nullopt},
    };
    for (const auto &[url, token, name] : cases) {
        EXPECT_EQ(SubscriptionStore::extractConfigToken(url), token) << url;
        EXPECT_EQ(SubscriptionStore::extractDisplayName(url), name) << url;
    }
}

TEST(SubscriptionStoreTest, LosesNothingWhenTwoProgramsChangeItAtOnce)
{
    const QTemporaryDir home;
    qputenv("XDG_CONFIG_HOME", home.path().toUtf8());
    qputenv("XDG_DATA_HOME", home.path().toUtf8());
    const auto add = [] {
        const World world;
        for (int i = 0; i < 20; ++i) {
            auto added = SubscriptionStore::shared().addSubscription("https://a.example", "Source", false, false);
            added.configStrings = {added.id};
            SubscriptionStore::shared().updateSubscription(added);
            SubscriptionStore::shared().addThirdPartyConfig(added.id);
        }
    };
    OtherProcess one(add);
    OtherProcess other(add);
    EXPECT_TRUE(one.join());
    EXPECT_TRUE(other.join());

    const World world;
    auto &store = SubscriptionStore::shared();
    EXPECT_EQ(store.getThirdPartyConfigs().size(), 40);
    EXPECT_EQ(store.subscriptions()->size(), 40);
    for (const auto &source : store.subscriptions().get())
        EXPECT_EQ(source.configStrings, QStringList(source.id));
}
