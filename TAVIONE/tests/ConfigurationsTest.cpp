#include "Platform/defaults/Defaults.h"
#include "Platform/process/Program.h"
#include "Platform/testing/TestVPN.h"
#include "TAVICore/brand/BrandConfig.h"
#include "TAVICore/configurations/SubscriptionStore.h"
#include "TAVICore/credentials/KeychainHelper.h"
#include "TAVICore/tunnel/TunnelRecords.h"
#include "TAVIONE/configurations/ConfigImport.h"
#include "TAVIONE/configurations/ConfigsViewModel.h"
#include "TAVIONE/configurations/DisplayTitle.h"
#include "TAVIONE/configurations/ZuriruProbeTarget.h"
#include "TAVIONE/connection/config/StoredConfig.h"
#include "TAVIONE/popover/ConnectToggle.h"
#include "TAVIONE/tests/PageFixture.h"

namespace {

constexpr auto tunnelLink = "tt://user:password@node.example:443";

class ConfigurationsTest : public PageFixture {
protected:
    static SubscriptionStore &store() { return SubscriptionStore::shared(); }
    static void storeOwn(const QStringList &configs)
    {
        auto own = store().addSubscription("https://own.example/api/vpn/subscription/own", "", true, false);
        own.configStrings = configs;
        store().updateSubscription(own);
    }
    QString sourceAddress()
    {
        const auto &account = service.accounts.ofIdentity(Accounts::email, "friend@example.org", {});
        return service.origin() + "/api/vpn/subscription/" + account.configToken;
    }
    /// Why it is refused; empty when it is not.
    static QString refusalOf(const QString &pasted)
    {
        try {
            await(importSubscription(pasted));
            return {};
        } catch (const ConfigImportError &error) {
            return error.errorDescription();
        }
    }
};

} // namespace

TEST_F(ConfigurationsTest, OnlySourcesOfTheServiceAndLinksOfATunnelAreImported)
{
    const auto address = sourceAddress();
    for (const QString &text :
         QStringList{"words", "TT://user:password@node.example", "tt://", QString(address).replace("https", "http"),
                     service.origin() + "/api/other", "https://eviltavione.invalid/api/vpn/subscription/a",
                     "https://tavione.invalid@evil.example/api/vpn/subscription/a"})
        EXPECT_EQ(refusalOf(text), localized("configs_invalid_format")) << text.toStdString();

    EXPECT_EQ(refusalOf(QString::fromUtf8("\u200b ") + address + "#My%20friend\n"), "")
        << "messengers add unseen signs";
    EXPECT_EQ(refusalOf(address + "#My%20friend"), localized("configs_already_imported"));
    ASSERT_EQ(store().getImportedSubscriptions().size(), 1);
    EXPECT_EQ(store().getImportedSubscriptions().first().name, "My friend");
    EXPECT_EQ(store().getImportedSubscriptions().first().configStrings.size(), 1);
}

TEST_F(ConfigurationsTest, AnImportForTheFormerAccountStoresNothing)
{
    service.troubles = {{.path = "/api/vpn/subscription", .delay = 1}};
    const auto address = sourceAddress();
    const auto import = start(importSubscription(address));
    waitUntilAsked(QUrl(address).path());
    switchAccount();
    EXPECT_THROW(outcome<void>(import), TaskCancelled);
    EXPECT_TRUE(store().getImportedSubscriptions().isEmpty());
}

TEST_F(ConfigurationsTest, StoredRowsAndTheLastUsageShowWithoutTheService)
{
    Defaults::standard().set("selectedProfileId", "gone");
    storeOwn({"other://a", "TT://user:password@node.example", tunnelLink});
    store().addThirdPartyConfig(tunnelLink);
    ConfigsViewModel online;
    await(online.loadConfigs());
    EXPECT_EQ(Defaults::standard().get<QString>("selectedProfileId"), "tavi_vpn_offline");

    store().currentUsageStats.reset();
    setNetwork(false);
    ConfigsViewModel offline;
    const auto load = offline.loadConfigs();
    ASSERT_EQ(offline.configs().size(), 2);
    EXPECT_EQ(offline.configs().first().protocols.size(), 1);
    EXPECT_FALSE(offline.isLoading());
    outcome<void>(load);
    EXPECT_FALSE(offline.hasError());
    EXPECT_EQ(offline.usageStats().value().totalConnections, 12);
}

TEST_F(ConfigurationsTest, AnEmptyListWaitsTenSecondsAtMost)
{
    service.troubles = {{.path = "/vpn/usage-stats", .silent = true}};
    ConfigsViewModel configs;
    const auto load = configs.loadConfigs();
    pass(9s);
    EXPECT_TRUE(configs.isLoading());
    pass(1s);
    EXPECT_FALSE(configs.isLoading());
    outcome<void>(load);
    EXPECT_TRUE(configs.hasError());
}

TEST_F(ConfigurationsTest, TheProbeGoesToTheAppliedNodeElseTheAccountsElseTheFallback)
{
    vpn();
    const auto target = [] {
        const auto [host, port, source] = ZuriruProbeTarget::resolve("fallback.example", 8444);
        return QStringList{host, QString::number(port), source}.join(' ');
    };
    EXPECT_EQ(target(), "fallback.example 8444 bundled");
    storeOwn({"other://a", "tt://user:password@[2001:db8::1]:4443"});
    EXPECT_EQ(target(), "2001:db8::1 4443 profile");
    AppliedNode::setHost("2001:db8::1");
    EXPECT_EQ(target(), "2001:db8::1 4443 applied");
    AppliedNode::setHost("other.example");
    EXPECT_EQ(target(), "other.example 8444 applied");
}

TEST_F(ConfigurationsTest, ATypeNameBecomesATitle)
{
    EXPECT_EQ(displayTitle("_family__PLAN"), "Family Plan");
    EXPECT_EQ(displayTitle("__"), "TAVI VPN");
}

TEST_F(ConfigurationsTest, ThePageIsOperatedByKeyboard)
{
    storeOwn({QString("tt://user:password@127.0.0.1:%1").arg(service.catalogue.server.port())});
    auto hands = open("MacProfilesView");
    const auto pressOn = [&](const QString &name) {
        hands.tabTo(name);
        hands.press(Qt::Key_Return);
    };
    pressOn(localized("configs_measure"));
    EXPECT_TRUE(hands.waitFor(localized("configs_latency", 0)));
    setNetwork(false);
    pressOn(localized("configs_measure"));
    EXPECT_TRUE(hands.waitFor(localized("configs_no_answer")));

    hands.tabTo("pasted");
    hands.type("tt:");
    hands.press(Qt::Key_Return);
    EXPECT_TRUE(hands.waitFor(localized("configs_invalid_format")));
    const auto link = QString::fromUtf8("tt://user:pass。word@node.example:443");
    hands.type(link.sliced(3));
    hands.press(Qt::Key_Return);
    ASSERT_TRUE(hands.waitFor(localized("imported_configs_title")));
    EXPECT_EQ(store().getThirdPartyConfigs(), QStringList(link));

    pressOn(localized("delete") + ' ' + localized("imported_configs_title"));
    ASSERT_TRUE(hands.waitFor(localized("configs_delete_message")));
    pressOn(localized("delete"));
    EXPECT_TRUE(store().getThirdPartyConfigs().isEmpty());
    EXPECT_FALSE(hands.sees(localized("imported_configs_title")));
}

TEST_F(ConfigurationsTest, ThePanelsNextPressConnectsWithTheRowThatWasClicked)
{
    vpn();
    outcome(store().refreshSubscriptionFromServer());
    auto other = store().addSubscription(sourceAddress(), "A friend", false, false);
    const auto port = service.catalogue.entryFor("de-fra").port;
    store().storeConfigs(other, {QString("tt://friend:secret@de-fra.localhost:%1").arg(port)});
    store().addThirdPartyConfig(tunnelLink);
    const auto own = VPNConfig::rowsOf(store()).first().name;
    auto hands = open("MacProfilesView");
    const auto connectsAsTheFriend = [&] {
        ConnectToggle::shared().toggleConnection();
        EXPECT_TRUE(passUntilShown(VPNStatus::connected));
        ConnectToggle::shared().toggleConnection();
        EXPECT_TRUE(passUntilShown(VPNStatus::disconnected));
        pass(1s);
        return world.vpn.starts.last().profile.configuration["config"].contains("friend");
    };

    hands.click("A friend");
    hands.click(localized("imported_configs_title"));
    EXPECT_TRUE(connectsAsTheFriend());
    hands.tabTo(own);
    hands.press(Qt::Key_Return);
    EXPECT_EQ(selectedProfileURL(), std::nullopt) << "with a source, the account would lose its entries";
    EXPECT_FALSE(connectsAsTheFriend());
}

TEST_F(ConfigurationsTest, ARepairOutlivesItsWindowAndBringsTheList)
{
    vpn();
    service.troubles = {{.path = "/auth", .delay = 2}};
    open("MacProfilesView").click(localized("settings_repair_connection"));
    drain();
    const auto hands = open("MacProfilesView");
    EXPECT_TRUE(hands.waitFor(localized("configs_fallback_repairing")));
    EXPECT_TRUE(passUntil([&] { return hands.sees(localized("settings_repair_success")); }));
    EXPECT_TRUE(hands.waitFor(localized("configs_in_use")));
}

TEST_F(ConfigurationsTest, ClearingTheCacheIsOfferedAfterAFailedRepair)
{
    auto &settings = Program::shared().settings;
    settings["ServiceAccount"] = "channel:secret";
    settings["ServiceAccountMarkers"] = QJsonArray{"channel"};
    settings["ServiceEndpoints"] = QJsonArray{QJsonObject{{"domain", "nl-ams.localhost"}, {"port", 1}}};
    vpn();
    setNetwork(false);
    const auto clear = localized("configs_fallback_clear_cache");
    auto hands = open("ConfigsFallbackView", {{"showsClearCache", true}});
    EXPECT_FALSE(hands.sees(clear));
    hands.click(localized("settings_repair_connection"));
    ASSERT_TRUE(passUntil([&] { return hands.sees(localized("settings_repair_failed")); }));
    hands.click(localized("ok"));
    ASSERT_TRUE(waitUntil([&] { return !hands.sees(localized("ok")); }));
    hands.click(clear);
    EXPECT_TRUE(passUntil([&] { return hands.sees(localized("configs_fallback_clear_cache_failed")); }));
}

TEST_F(ConfigurationsTest, ARepairHasWorkedOnlyWhenThereIsSomethingToList)
{
    vpn();
    KeychainHelper::shared().saveUserInfo(1, "ann@example.org", "Ann");
    auto hands = open("MacProfilesView");
    const auto repairEndsWith = [&](const char *key) {
        ASSERT_TRUE(hands.waitFor(localized("settings_repair_connection")));
        hands.click(localized("settings_repair_connection"));
        ASSERT_TRUE(passUntil([&] { return hands.sees(localized("ok")); }));
        EXPECT_TRUE(hands.sees(localized(key))) << key;
        hands.click(localized("ok"));
        ASSERT_TRUE(waitUntil([&] { return !hands.sees(localized("ok")); }));
    };
    service.troubles = {{.path = "/vpn/config", .status = 404}};
    repairEndsWith("settings_repair_failed");
    service.troubles.clear();
    repairEndsWith("settings_repair_success");
    EXPECT_TRUE(hands.waitFor(localized("configs_in_use")));
}

TEST_F(ConfigurationsTest, TheSupportIsOfferedWhereTheHostWantsIt)
{
    const auto contact = localized("configs_fallback_contact_support");
    EXPECT_FALSE(open("ConfigsFallbackView").sees(contact));
    auto hands = open("ConfigsFallbackView", {{"showsContactSupport", true}});
    hands.click(contact);
    hands.tabTo(localized("contact_support_open_website"));
    hands.press(Qt::Key_Return);
    EXPECT_EQ(world.desktop.opened, QStringList{BrandConfig::current().websiteURL.toString()});
    hands.press(Qt::Key_Escape);
    EXPECT_TRUE(waitUntil([&] { return !hands.sees(localized("contact_support_title")); }));
}
