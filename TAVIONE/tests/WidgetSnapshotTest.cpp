/*
 * Checks the snapshot that VPNWidgetSnapshotWriter stores for the widget while the connection, the
 * sign-in and the location lookup change. The tests launch the connection and the writer, steer
 * the simulated service, and read the stored snapshot back. Lookups are counted by the requests to
 * /dev/geoip.
 */
#include "Platform/testing/TestVPN.h"
#include "TAVICore/account/AccountMessages.h"
#include "TAVICore/credentials/KeychainHelper.h"
#include "TAVICore/language/LocalizationManager.h"
#include "TAVIONE/signin/AccountData.h"
#include "TAVIONE/tests/ConnectionTest.h"
#include "TAVIONE/widget/VPNWidgetSnapshotWriter.h"
#include "TAVIWidgetCore/snapshot/VPNWidgetSnapshot.h"
#include "TAVIWidgetCore/snapshot/WidgetLabels.h"

namespace {

class WidgetSnapshot : public ConnectionTest {
protected:
    void launch()
    {
        vpn();
        VPNWidgetSnapshotWriter::shared().install();
        ASSERT_TRUE(passUntil(VPNWidgetSnapshot::exists));
    }

    // A missing snapshot reads as a default one, so a test that needs one to be there has to ask
    // exists() as well.
    static VPNWidgetSnapshot snapshot() { return VPNWidgetSnapshot::load().value_or(VPNWidgetSnapshot()); }
    int lookups() const { return service.asked("/dev/geoip"); }
};

TEST_F(WidgetSnapshot, FollowsTheShownStatusWhateverTheLookupSees)
{
    // The first language isn't supported, so the second one decides.
    Program::shared().preferredLanguages = {"xx-XX", "zh-CN"};
    EXPECT_EQ(widgetLanguageCode(), "zh-Hans");
    launch();
    ASSERT_TRUE(passUntil([] { return snapshot().geo.has_value(); }));
    press();
    ASSERT_TRUE(passUntil([] { return snapshot().isVPNConnected; }));
    EXPECT_FALSE(snapshot().geo) << "it was found past the tunnel";

    const int before = lookups();
    pass(4s);
    EXPECT_GT(lookups(), before);
    EXPECT_TRUE(snapshot().isVPNConnected) << "the address is none of the service's";

    LocalizationManager::shared().setLanguage("de");
    settle();
    EXPECT_EQ(widgetLanguageCode(), "de");
}

TEST_F(WidgetSnapshot, ALongConnectIsRepeatedAndTakenBackAtTheEnd)
{
    launch();
    service.troubles = {{.path = "/dev/geoip", .status = 500}};
    // The connect never ends here. After 90s the snapshot must be younger than 30s, so it was
    // written again meanwhile; uninstall() then has to take back the connecting state although
    // this flag is still set.
    vpn().isWalkingEntries = true;
    pass(90s, 2s);
    EXPECT_TRUE(snapshot().isConnecting);
    EXPECT_LT(snapshot().fetchedAt.secsTo(Clock::shared().date()), 30);
    VPNWidgetSnapshotWriter::shared().uninstall();
    pass(30s, 2s);
    EXPECT_FALSE(snapshot().isConnecting);
}

TEST_F(WidgetSnapshot, ARefreshThatIsAskedForMeanwhileFollows)
{
    service.troubles = {{.path = "/dev/geoip", .delay = 5}};
    launch();
    pass(4s);
    // The first answer takes 5s, so at 4s a further refresh has to wait instead of starting a
    // second lookup.
    EXPECT_EQ(lookups(), 1);
    pass(10s);
    EXPECT_EQ(lookups(), 2);
}

TEST_F(WidgetSnapshot, ExistsOnlyWhileSomebodyIsSignedIn)
{
    service.troubles = {{.path = "/dev/geoip", .delay = 5}};
    launch();
    ASSERT_TRUE(passUntil([&] { return lookups() == 1; }));
    const auto token = *KeychainHelper::shared().getToken();
    KeychainHelper::shared().deleteToken();
    post(UserDidLogout{});
    settle();
    EXPECT_FALSE(VPNWidgetSnapshot::exists());
    // Longer than the 5s of the lookup, so its answer arrives after the logout.
    pass(8s);
    EXPECT_FALSE(VPNWidgetSnapshot::exists()) << "a late answer";

    KeychainHelper::shared().saveToken(token);
    ASSERT_TRUE(passUntil([] { return snapshot().geo.has_value(); }));

    // A switch of accounts does this.
    forgetAccountData();
    // Shorter than a lookup takes, so a place found here could only be the former account's.
    pass(0.25s);
    EXPECT_TRUE(VPNWidgetSnapshot::exists());
    EXPECT_FALSE(snapshot().geo);
}

} // namespace
