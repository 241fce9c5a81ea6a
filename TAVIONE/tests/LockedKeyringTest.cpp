// A desktop's keyring may close itself, or let no new process read before the person has allowed it. The application
// still knows what it has read there, a new extension doesn't.

#include "Platform/testing/TestNotifications.h"
#include "StatusWidget/control/TunnelSwitch.h"
#include "TAVICore/catalogue/VPNEntries.h"
#include "TAVICore/credentials/KeychainHelper.h"
#include "TAVIONE/connection/location/LocationSwitchCoordinator.h"
#include "TAVIONE/connection/location/VPNLocationService.h"
#include "TAVIONE/popover/ConnectToggle.h"
#include "TAVIONE/shell/AppMessages.h"
#include "TAVIONE/tests/StoryStage.h"

namespace {

class NewExtension : public PacketZuriruProvider {
public:
    using PacketZuriruProvider::PacketZuriruProvider;

    Task<> start(TunnelOptions options) override
    {
        auto &keychain = static_cast<MemoryKeychain &>(Keychain::shared());
        keychain.remembers = false;
        const auto end = qScopeGuard([&keychain] { keychain.remembers = true; });
        try {
            co_await PacketZuriruProvider::start(std::move(options));
        } catch (VPNError &error) {
            // It knows nothing of what the application has asked.
            error.isFinal &= keychain.withholds;
            throw;
        }
    }
};

class LockedKeyring : public StoryStage {
protected:
    static constexpr auto choice = "us-nyc";

    LockedKeyring()
    {
        haveRunBefore();
        launch();
        await(VPNLocationService::shared().loadLocations());
        EXPECT_TRUE(connect());
        VPNLocationService::shared().recordSelection(choice);
        pass(5s);
        ConnectToggle::shared().toggleConnection();
        pass(70s, 1s);
        world.vpn.makeProvider = [](TunnelHost &host) { return std::make_unique<NewExtension>(host); };
        // By then the extension has read what it needs.
        engine.changed = [this] { keychain.remembers = true; };
        keychain.locked = keychain.remembers = true;
    }
    void toggle()
    {
        ConnectToggle::shared().toggleConnection();
        pass(10s);
    }
    void comeBack()
    {
        post(AppDidBecomeActive{});
        pass(10s);
    }
    int timesAsked() { return std::exchange(keychain.timesAsked, 0); }

    void expectTunnelAtChoice()
    {
        EXPECT_EQ(shown(), VPNStatus::connected);
        EXPECT_EQ(engine.node(), QString(choice) + ".localhost");
    }
    void expectNobodyBlamed()
    {
        EXPECT_TRUE(VPNEntries::shared().recentlyFailedAt().isEmpty());
        EXPECT_FALSE(vpn().showConnectFailedSheet);
        EXPECT_EQ(VPNLocationService::shared().explicitSelection(), choice);
    }

    MemoryKeychain &keychain = world.keychain;
};

} // namespace

TEST_F(LockedKeyring, APressAsksForItsPasswordOnceAndBlamesNobodyWhereThatIsRefused)
{
    keychain.refuses = true;
    KeychainHelper::shared().renewToken("the next");
    drain();
    // As by a question that stands for a while.
    keychain.isAsking = true;
    toggle();
    EXPECT_EQ(timesAsked(), 1);
    EXPECT_EQ(vpn().status->message, localized("connect_reason_keychain"));
    expectNobodyBlamed();
    comeBack();
    EXPECT_EQ(timesAsked(), 0) << "its end brings the person back";

    keychain.refuses = false;
    toggle();
    EXPECT_EQ(timesAsked(), 1);
    expectTunnelAtChoice();

    toggle();
    pass(60s, 1s);
    keychain.locked = true;
    start(TunnelSwitch::set(true));
    pass(10s);
    EXPECT_EQ(timesAsked(), 1) << "the widget's switch does so too";
    expectTunnelAtChoice();
}

TEST_F(LockedKeyring, APersonWhoTakesMinutesForTheQuestionLosesNoneOfTheAttempts)
{
    keychain.ignoresQuestions = true;
    for (bool *obstacle : {&keychain.locked, &keychain.withholds}) {
        keychain.locked = false;
        *obstacle = true;
        toggle();
        pass(5min, 5s);
        EXPECT_EQ(ConnectToggle::shared().displayStatus(), VPNStatus::connecting);
        EXPECT_EQ(timesAsked(), 1);
        nodes[QString(choice) + ".localhost"] = Node::fails;
        layTroubles();
        keychain.answer();
        pass(20s);
        EXPECT_EQ(shown(), VPNStatus::connected);

        nodes.clear();
        layTroubles();
        toggle();
        pass(70s, 1s);
    }
}

TEST_F(LockedKeyring, WhoeverSwitchesOffOverTheQuestionStaysOff)
{
    keychain.ignoresQuestions = true;
    toggle();
    EXPECT_TRUE(keychain.isAsking);
    toggle();
    EXPECT_FALSE(keychain.isAsking);

    world.vpn.calls.clear();
    start(TunnelSwitch::set(true));
    pass(10s);
    start(TunnelSwitch::set(false));
    pass(1s);
    keychain.answer();
    pass(10s);
    EXPECT_FALSE(world.vpn.calls.contains("start"));
}

TEST_F(LockedKeyring, ATunnelThatItKeepsDownComesBackWithThePerson)
{
    keychain.locked = false;
    toggle();
    keychain.locked = true;
    kill(&TestVPN::killExtension);
    pass(60s, 1s);
    EXPECT_EQ(timesAsked(), 0) << "nobody may be there";
    EXPECT_EQ(TestNotifications::shared().shown.size(), 1);
    expectNobodyBlamed();
    comeBack();
    EXPECT_EQ(timesAsked(), 1);
    expectTunnelAtChoice();
}

TEST_F(LockedKeyring, UnlessTheyHaveDeclinedToOpenIt)
{
    keychain.locked = false;
    toggle();
    keychain.locked = keychain.refuses = true;
    KeychainHelper::shared().renewToken("the next");
    drain();
    comeBack();
    EXPECT_EQ(timesAsked(), 1);
    kill(&TestVPN::killExtension);
    pass(60s, 1s);
    const auto starts = world.vpn.starts.size();
    comeBack();
    EXPECT_EQ(timesAsked(), 0);
    EXPECT_EQ(world.vpn.starts.size(), starts) << "each return would end in the same notification";
}

TEST_F(LockedKeyring, WhoeverLetsTheTunnelReadNothingIsAskedAgainOnlyByAPress)
{
    keychain.locked = false;
    keychain.withholds = keychain.refuses = true;
    toggle();
    EXPECT_EQ(timesAsked(), 1);
    EXPECT_EQ(vpn().status->message, localized("connect_reason_keychain"));
    setNetwork(false);
    pass(5s);
    setNetwork(true);
    comeBack();
    pass(70s, 1s);
    comeBack();
    EXPECT_EQ(timesAsked(), 0);
    expectNobodyBlamed();

    keychain.refuses = false;
    toggle();
    EXPECT_EQ(timesAsked(), 1);
    expectTunnelAtChoice();

    keychain.withholds = keychain.refuses = true;
    kill(&TestVPN::killExtension);
    pass(60s, 1s);
    comeBack();
    EXPECT_EQ(timesAsked(), 1) << "the next tunnel asks once, and nobody after it";
}

TEST_F(LockedKeyring, APickOfALocationWaitsForItToo)
{
    keychain.locked = false;
    toggle();
    kill(&TestVPN::killExtension);
    pass(5s);
    keychain.withholds = keychain.ignoresQuestions = true;
    LocationSwitchCoordinator::shared().pick("de-fra");
    pass(3min, 1s);
    EXPECT_EQ(timesAsked(), 1);
    keychain.answer();
    pass(10s);
    EXPECT_EQ(shown(), VPNStatus::connected);
    EXPECT_EQ(engine.node(), "de-fra.localhost");
}
