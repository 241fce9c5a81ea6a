#include "Platform/desktop/Quitting.h"
#include "Platform/testing/TestVPN.h"
#include "TAVICore/tunnel/DesiredState.h"
#include "TAVIONE/launch/MacQuitCoordinator.h"
#include "TAVIONE/launch/Presence.h"
#include "TAVIONE/popover/ConnectToggle.h"
#include "TAVIONE/shell/Questions.h"
#include "TAVIONE/tests/ConnectionTest.h"

#include <csignal>

namespace {

class FakePerson : public Questions {
public:
    int asked = 0;
    Promise<int> answer;
    Task<int> ask(Question) override
    {
        ++asked;
        co_return co_await answer;
    }
};

class QuitTest : public ConnectionTest {
protected:
    QuitTest()
    {
        MacQuitCoordinator::shared();
        QObject::connect(&Quitting::shared(), &Quitting::decided, [this] { ended = true; });
        world.vpn.holdsStops = true;
    }
    void quit()
    {
        QEvent event(QEvent::Quit);
        QCoreApplication::sendEvent(qApp, &event);
        settle();
    }

    FakePerson &person = static_cast<FakePerson &>(world.provide<Questions>(std::make_shared<FakePerson>()));
    bool ended = false;
};

} // namespace

TEST_F(QuitTest, EndsAtOnceWithoutATunnel)
{
    for (const auto state : {VPNStatus::disconnected, VPNStatus::error}) {
        vpn().setStatus(state);
        ended = false;
        quit();
        EXPECT_TRUE(ended);
    }
    EXPECT_EQ(person.asked, 0);
}

TEST_F(QuitTest, AConnectThatIsStillPreparingLeavesNoWish)
{
    const std::function<void()> connects[]{[] { ConnectToggle::shared().toggleConnection(); },
                                           [this] { press({.automatic = true}); }};
    for (const auto &connect : connects) {
        vpn();
        connect();
        quit();
        EXPECT_TRUE(ended);
        pass(5s);
        EXPECT_NE(DesiredState::get(), true);
        EXPECT_TRUE(world.vpn.starts.isEmpty());
    }
}

TEST_F(QuitTest, ARecoveryBetweenTwoAttemptsLeavesNoWish)
{
    ASSERT_TRUE(connect());
    pass(31s, 1s);
    world.vpn.onStart = [](TestVPN::Start) -> Task<> {
        throw VPNError(VPNError::connectionFailed, "Refused");
        co_return;
    };
    world.vpn.drop();
    ASSERT_TRUE(passUntil([&] { return world.vpn.starts.size() > 3 && vpn().status->isDown(); }));
    quit();
    EXPECT_TRUE(ended);
    const auto starts = world.vpn.starts.size();
    pass(30s);
    EXPECT_EQ(DesiredState::get(), false);
    EXPECT_EQ(world.vpn.starts.size(), starts);
}

TEST_F(QuitTest, AsksThenEndsAsSoonAsTheTunnelIsDown)
{
    ASSERT_TRUE(connect());
    quit();
    quit();
    EXPECT_EQ(person.asked, 1);
    person.answer.finish(1);
    settle();
    EXPECT_TRUE(world.vpn.stops.isEmpty());

    person.answer = {};
    quit();
    EXPECT_EQ(person.asked, 2);
    person.answer.finish(0);
    settle();
    EXPECT_EQ(world.vpn.stops.size(), 1);
    EXPECT_FALSE(vpn().isSwitchedOff());
    world.advance(1s);
    EXPECT_FALSE(ended);
    world.vpn.finishStop();
    settle();
    EXPECT_TRUE(ended);
}

TEST_F(QuitTest, WaitsSixSecondsAtMostAndNotForASecondRequest)
{
    ASSERT_TRUE(connect());
    person.answer.finish(0);
    quit();
    vpn().setStatus({VPNStatus::error, "stuck"});
    world.advance(5.9s);
    EXPECT_FALSE(ended);
    world.advance(0.1s);
    EXPECT_TRUE(ended);

    ended = false;
    vpn().setStatus(VPNStatus::disconnecting);
    quit();
    EXPECT_TRUE(ended);
    EXPECT_EQ(person.asked, 1);
}

TEST_F(QuitTest, StaysWhenItIsStartedAgainWhileTheTunnelGoesDown)
{
    ASSERT_TRUE(connect());
    person.answer.finish(0);
    quit();
    Presence::open();
    world.vpn.finishStop();
    settle();
    EXPECT_FALSE(ended);
    quit();
    EXPECT_TRUE(ended);
}

TEST_F(QuitTest, TheEndOfTheSessionWaitsForNoAnswer)
{
    ASSERT_TRUE(connect());
    quit();
    raise(SIGTERM);
    waitUntil([&] { return world.vpn.stops.size() == 1; });
    EXPECT_EQ(person.asked, 1);
    EXPECT_FALSE(ended);
}
