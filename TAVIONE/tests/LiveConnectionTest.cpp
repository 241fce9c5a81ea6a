// The connection with the VPN service, the extension and the stand-in engine as real processes.

#include "DevService/testing/LiveWorld.h"
#include "TAVICore/account/SignInAPI.h"
#include "TAVICore/api/APIClient.h"
#include "TAVICore/catalogue/VPNEntries.h"
#include "TAVICore/credentials/SharedAuthKeychain.h"
#include "TAVIONE/connection/PermissionExplainer.h"
#include "TAVIONE/connection/VPNManager.h"
#include "TAVIONE/locations/LocationSwitchCoordinator.h"
#include "TAVIONE/locations/VPNLocationService.h"

#include <gtest/gtest.h>

namespace {

class LiveConnectionTest : public testing::Test {
protected:
    LiveConnectionTest()
    {
        // The late entry would make each probe take seconds.
        world.service.catalogue.entries.entries.resize(2);
        SharedAuthKeychain::setAppPrefix("com.tavione.vpn");
        VPNEntries::shared().enabled = true;
        const auto reply = await(api::authWithDevice(SharedAuthKeychain::getOrCreateDeviceId(), "PC", "macos"));
        APIClient::shared().saveAuthToken(reply.token);
        vpn().explainer().install({[]() -> Task<> { co_return; }});
    }

    static VPNManager &vpn() { return VPNManager::shared(); }
    bool comesUpOn(const QString &group)
    {
        return waitUntil([&] {
            return vpn().displayStatus() == VPNStatus::connected && !LocationSwitchCoordinator::shared().isSwitching()
                && world.service.tunnels() == QStringList{group + ".localhost"};
        });
    }
    bool goesDown()
    {
        vpn().disconnect(true);
        return waitUntil(
            [&] { return vpn().displayStatus() == VPNStatus::disconnected && world.service.tunnels().isEmpty(); });
    }

    LiveWorld world;
};

} // namespace

TEST_F(LiveConnectionTest, ADeviceConnectsChangesItsLocationAndDisconnects)
{
    ASSERT_TRUE(await(vpn().connect()));
    ASSERT_TRUE(comesUpOn("nl-ams"));

    await(VPNLocationService::shared().joinOrLoadLocations());
    VPNLocationService::shared().recordSelection("de-fra");
    LocationSwitchCoordinator::shared().start("de-fra", true);
    ASSERT_TRUE(comesUpOn("de-fra"));
    EXPECT_EQ(VPNLocationService::shared().connectedLocationLabel().value().group, "de-fra");
    EXPECT_TRUE(goesDown());
}

TEST_F(LiveConnectionTest, ADeadEntryIsLeftForTheNext)
{
    world.service.troubles = {{.host = "nl-ams.localhost", .engine = EngineTrouble::fail}};
    ASSERT_TRUE(await(vpn().connect()));
    EXPECT_TRUE(comesUpOn("de-fra"));
    EXPECT_TRUE(goesDown());
}
