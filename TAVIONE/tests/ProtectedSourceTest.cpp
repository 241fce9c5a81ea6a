/*
 * Checks that the protected subscription takes the service's own address only when the answer
 * comes in time, and keeps its id when it does.
 */
#include "TAVIONE/connection/config/ProtectedSource.h"

#include "TAVICore/catalogue/VPNEntries.h"
#include "TAVICore/configurations/SubscriptionStore.h"
#include "TAVIONE/tests/ConnectionTest.h"

using ProtectedSourceTest = ConnectionTest;

TEST_F(ProtectedSourceTest, OnlyAnAnswerInTimeMovesIt)
{
    VPNEntries::shared().enabled = false;
    auto &store = SubscriptionStore::shared();
    // Without a protected subscription the upgrade creates none.
    outcome(upgradeProtectedSubscriptionFromAPI());
    EXPECT_FALSE(store.getProtectedSubscription());

    const auto standIn = store.addSubscription("trusttunnel://stand-in", "TAVI VPN", true, true);
    ensureProtectedSource();
    EXPECT_EQ(store.subscriptions()->size(), 1);
    service.troubles = {{.path = "/vpn/config", .delay = 6}};
    outcome(upgradeProtectedSubscriptionFromAPI());
    EXPECT_EQ(store.getProtectedSubscription().value().url, standIn.url);

    service.troubles.clear();
    outcome(upgradeProtectedSubscriptionFromAPI());
    const auto own = store.getProtectedSubscription().value();
    EXPECT_EQ(own.id, standIn.id);
    EXPECT_TRUE(own.url.startsWith("https://"));
    EXPECT_FALSE(own.configStrings.isEmpty());
}
