// A location that was picked while the service could not be told, in the application as it is launched.

#include "TAVICore/catalogue/VPNEntries.h"
#include "TAVIONE/connection/location/VPNLocationService.h"
#include "TAVIONE/locations/VPNLocationModel.h"
#include "TAVIONE/tests/StoryStage.h"

namespace {

/// Without entries, the service alone says where the tunnel is.
class UntoldPick : public StoryStage {
protected:
    UntoldPick()
    {
        haveRunBefore();
        launch();
        VPNEntries::shared().enabled = false;
        VPNEntries::shared().clear();
    }
    void expectATunnelThatStaysThere()
    {
        serviceIs = Service::fine;
        layTroubles();
        ASSERT_TRUE(connect());
        pass(30s);
        EXPECT_EQ(engine.node(), "us-nyc.localhost");
        EXPECT_EQ(VPNLocationService::shared().explicitSelection(), "us-nyc");
    }
};

} // namespace

TEST_F(UntoldPick, ReachesTheServiceWithTheTunnel)
{
    outcome(VPNLocationService::shared().loadLocations());
    serviceIs = Service::down;
    layTroubles();
    VPNLocationModel().choose("us-nyc");
    pass(10s);
    const VPNLocationService nextRun;
    EXPECT_EQ(nextRun.pendingExplicitAssert, "us-nyc");
    expectATunnelThatStaysThere();
    EXPECT_EQ(VPNLocationService().pendingExplicitAssert, std::nullopt);
}
