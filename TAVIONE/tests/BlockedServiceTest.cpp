// A brand without entries, where the service is blocked: it names another node only through a tunnel that is up.

#include "Platform/testing/TestNotifications.h"
#include "TAVICore/catalogue/VPNEntries.h"
#include "TAVIONE/connection/location/VPNLocationService.h"
#include "TAVIONE/locations/VPNLocationModel.h"
#include "TAVIONE/tests/StoryStage.h"

namespace {

class BlockedService : public StoryStage {
protected:
    BlockedService()
    {
        haveRunBefore();
        launch();
        VPNEntries::shared().enabled = false;
        VPNEntries::shared().clear();
        engine.changed = [this] {
            layTroubles();
            if (!engine.document.isEmpty())
                starts << engine.node();
        };
        await(VPNLocationService::shared().loadLocations());
        EXPECT_TRUE(connect());
        pass(5s);
        serviceIs = Service::blocked;
        layTroubles();
    }

    QStringList starts;
};

} // namespace

TEST_F(BlockedService, NobodyLeavesTheTunnelForADeadNode)
{
    VPNLocationModel().choose(Catalogue::dead);
    pass(20s);
    EXPECT_EQ(TestNotifications::shared().shown.value(0).body, "Unavailable: Warsaw. Connected: Amsterdam.");
    EXPECT_EQ(VPNLocationService::shared().explicitSelection(), std::nullopt);

    service.accounts.ofDevice(SharedAuthKeychain::getOrCreateDeviceId()).group = Catalogue::dead;
    vpn().checkAssignment("test", true);
    // The extension asks too.
    pass(800s, 1s);
    EXPECT_TRUE(logged("the assigned node doesn't answer"));
    EXPECT_EQ(starts, QStringList{"nl-ams.localhost"});
    EXPECT_EQ(shown(), VPNStatus::connected);
}
