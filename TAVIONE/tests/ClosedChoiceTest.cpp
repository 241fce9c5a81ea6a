// A person whose chosen location the service has closed hears of it once, when their tunnel is up elsewhere.

#include "Platform/testing/TestNotifications.h"
#include "TAVIONE/connection/location/VPNLocationService.h"
#include "TAVIONE/tests/AccountStage.h"
#include "TAVIUIKit/messages/MacFeedbackCenter.h"
#include "TAVIUIKit/signin/Doors.h"

namespace {

class ClosedChoice : public AccountStage {
protected:
    ClosedChoice()
    {
        launch();
        for (const auto *step : {"hasGivenDataConsent", "hasCompletedMacInitSetup", "tavi_did_auto_connect_once"})
            Defaults::standard().set(step, true);
        relaunch();
        outcome(doors::asGuest());
        outcome(VPNLocationService::shared().loadLocations());
    }
    void relaunch()
    {
        kill();
        launch();
        pass(5s);
    }
    void connectInThisRun()
    {
        auto &vpn = VPNManager::shared();
        start(vpn.connect());
        ASSERT_TRUE(passUntil([&] { return vpn.displayStatus() == VPNStatus::connected; }));
        pass(3s);
    }
    void offer(const QString &group, bool isOpen)
    {
        auto &offered = *std::ranges::find(service.catalogue.locations, group, &VPNLocation::group);
        offered.isSelectable = isOpen;
        offered.unselectableReason = "maintenance";
        outcome(VPNLocationService::shared().loadLocations());
        pass(1s);
    }
    static QStringList told()
    {
        QStringList bodies;
        for (const auto &notification : TestNotifications::shared().shown)
            bodies << notification.body;
        return bodies;
    }

    /// By the one notification so far, and by the card.
    static void expectWord()
    {
        const QString word = "Unavailable: New York. Connected: Amsterdam.";
        EXPECT_EQ(told(), QStringList{word});
        const auto *card = MacFeedbackCenter::shared().current();
        EXPECT_EQ(card ? card->message : QString(), word);
    }
};

} // namespace

TEST_F(ClosedChoice, IsToldOnceAsSoonAsATunnelIsUpElsewhere)
{
    VPNLocationService::shared().recordSelection("us-nyc");
    pass(20s);
    offer("us-nyc", false);
    // So does, for a while, the one that has taken its place.
    offer("nl-ams", false);
    offer("nl-ams", true);
    relaunch();
    EXPECT_EQ(told(), QStringList());
    connectInThisRun();
    expectWord();

    relaunch();
    VPNManager::shared().disconnect(true);
    pass(5s);
    connectInThisRun();
    pass(40s);
    EXPECT_EQ(told().size(), 1);
}

TEST_F(ClosedChoice, IsToldAtOnceBesideATunnelElsewhere)
{
    connectInThisRun();
    VPNLocationService::shared().recordSelection("us-nyc");
    pass(20s);
    offer("us-nyc", false);
    expectWord();
}
