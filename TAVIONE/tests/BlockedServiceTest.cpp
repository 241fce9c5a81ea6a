// A brand without entries, where the service is blocked: it names another node only through a tunnel that is up.

#include "Platform/testing/TestNotifications.h"
#include "TAVICore/catalogue/VPNEntries.h"
#include "TAVIONE/connection/location/VPNLocationService.h"
#include "TAVIONE/locations/VPNLocationModel.h"
#include "TAVIONE/popover/ConnectToggle.h"
#include "TAVIONE/tests/StoryStage.h"

namespace {

class BlockedService : public StoryStage {
protected:
    // Connects while the service can still be reached and blocks it afterwards, so each test
    // begins with a tunnel that is up.
    BlockedService()
    {
        haveRunBefore();
        launch();
        VPNEntries::shared().enabled = false;
        VPNEntries::shared().clear();
        // Troubles are laid again at each change of the engine, because the block depends on the
        // tunnel. An empty document is a stop and isn't counted as a start.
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
    void switchOff()
    {
        ConnectToggle::shared().toggleConnection();
        pass(5s);
    }

    // Nodes in the order they were started, including the one that the constructor connects to.
    QStringList starts;
};

} // namespace

TEST_F(BlockedService, NobodyLeavesTheTunnelForADeadNode)
{
    VPNLocationModel().choose(Catalogue::dead);
    pass(20s);
    EXPECT_EQ(TestNotifications::shared().shown.value(0).body, "Unavailable: Warsaw. Connected: Amsterdam.");
    // The failed choice is taken back, so later connections aren't bound to the dead node.
    EXPECT_EQ(VPNLocationService::shared().explicitSelection(), std::nullopt);

    service.accounts.ofDevice(SharedAuthKeychain::getOrCreateDeviceId()).group = Catalogue::dead;
    vpn().checkAssignment("test", true);
    // The extension asks too.
    pass(800s, 1s);
    EXPECT_TRUE(logged("the assigned node doesn't answer"));
    // The single entry is the constructor's start: neither the choice nor the assignment has
    // restarted the tunnel.
    EXPECT_EQ(starts, QStringList{"nl-ams.localhost"});
    EXPECT_EQ(shown(), VPNStatus::connected);
}

TEST_F(BlockedService, AFailedStartIsRepeatedSoonAndShowsAsOnItsWay)
{
    switchOff();
    nodes["nl-ams.localhost"] = Node::fails;
    ConnectToggle::shared().toggleConnection();
    pass(1s);
    nodes.clear();
    // The node fails for the first second only. The checks run from second 1 to 13, and by second
    // 16 the repeated start must have connected.
    for (int seconds = 0; seconds < 13; ++seconds) {
        EXPECT_EQ(shown(), VPNStatus::connecting);
        pass(1s);
    }
    pass(2s);
    EXPECT_EQ(shown(), VPNStatus::connected);

    // A switch-off ends the wait at once.
    switchOff();
    nodes["nl-ams.localhost"] = Node::fails;
    ConnectToggle::shared().toggleConnection();
    pass(5s);
    // During the wait a press means off, not another try.
    ConnectToggle::shared().toggleConnection();
    pass(0.5s);
    EXPECT_EQ(shown(), VPNStatus::disconnected);
}

TEST_F(BlockedService, APressThatOvertakesOneWaitingForTheNetworkShowsAsOnItsWay)
{
    switchOff();
    setUplink(false);
    ConnectToggle::shared().toggleConnection();
    pass(3s);
    // The first press is still waiting when the network goes too; the newer one must not show as
    // disconnected.
    setNetwork(false);
    ConnectToggle::shared().connectAgain();
    pass(2s);
    EXPECT_EQ(shown(), VPNStatus::connecting);
}

TEST_F(BlockedService, AStartThatHangsGivesAnotherNetworkItsTimeToo)
{
    switchOff();
    routerSwallows = true;
    setUplink(false);
    ConnectToggle::shared().toggleConnection();
    // The start has hung for 16 seconds before the move. The new network gets an uplink only 6
    // seconds later, so the old start's time must not be counted against it.
    pass(16s);
    moveToOtherNetwork();
    pass(6s);
    setUplink(true);
    EXPECT_TRUE(passUntilShown(VPNStatus::connected, 5s));
}
