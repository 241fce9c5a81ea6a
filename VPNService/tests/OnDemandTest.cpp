/*
 * Checks when on-demand raises a tunnel that is down, and what holds it back: earlier failures, no
 * network, a locked keychain, a stop, or an error that says to wait or give up. The tests run on
 * the world's clock, arm the profile by saving it, let the tunnel fall or its starts fail, and
 * count the starts in a span of time.
 */
#include "Platform/defaults/Defaults.h"
#include "VPNService/tests/ServiceFixture.h"

class OnDemandTest : public ServiceFixture {
protected:
    void arm(bool isArmed = true)
    {
        profile.isOnDemandEnabled = isArmed;
        profile = await(vpn.save(profile));
        settle();
    }
    // Counts failed starts as well, since each attempt is noted in the list.
    qsizetype startsWithin(Seconds time)
    {
        const auto before = vpn.starts.size();
        world.advance(time);
        return vpn.starts.size() - before;
    }
    const Statuses rising{connecting, connected};
};

TEST_F(OnDemandTest, RaisesWhatFellAtOnceUntilItIsDisarmed)
{
    arm();
    EXPECT_EQ(statuses(), rising);
    // On-demand starts carry no options, which differs from empty ones.
    EXPECT_FALSE(vpn.starts[0].options);
    // Half a minute of standing makes the next fall harmless, so that the rise follows without a
    // pause.
    world.advance(30s);
    vpn.drop(refusal);
    EXPECT_EQ(statuses(), (Statuses{disconnecting, disconnected} + rising));
    vpn.drop();
    EXPECT_EQ(statuses(), (Statuses{disconnecting, disconnected} + rising)) << "a planned move, however soon";
    world.advance(30s);
    vpn.killExtension();
    EXPECT_EQ(statuses(), Statuses{disconnected} + rising);

    arm(false);
    vpn.killExtension();
    EXPECT_EQ(startsWithin(600s), 0);
}

TEST_F(OnDemandTest, FailedStartsLengthenThePauses)
{
    // The start on arming uses up one refusal and the loop eight; the tenth is left for the change
    // of network.
    vpn.failingStarts.fill(refusal, 10);
    arm();
    // The pause doubles up to a minute. Looking half a second before its end shows that the start
    // comes neither early nor late.
    for (const auto pause : {1s, 2s, 4s, 8s, 16s, 32s, 60s, 60s}) {
        EXPECT_EQ(startsWithin(pause - 0.5s), 0);
        EXPECT_EQ(startsWithin(0.5s), 1);
    }
    // A new path starts an attempt at once and the series anew: the tenth refusal, then a success
    // a second later.
    world.network.path = {.status = NetworkPath::Status::Satisfied, .interfaces = {{"other"}}};
    EXPECT_EQ(startsWithin(1s), 2);

    vpn.failingStarts << refusal;
    world.advance(30s);
    vpn.drop(refusal);
    EXPECT_EQ(startsWithin(1s), 2) << "a tunnel that stood has ended the series";
}

TEST_F(OnDemandTest, ATunnelThatSoonFallsCountsAsAFailedStart)
{
    const auto drop = [this] { vpn.drop(refusal); };
    const auto crash = [this] { vpn.killExtension(); };
    for (const auto &fall : {std::function<void()>(drop), std::function<void()>(crash)}) {
        arm();
        // The pauses double as after failed starts, but end half a minute after the rise: having
        // stood for 2s, the tunnel waits 28s instead of 32s.
        for (const auto pause : {1s, 2s, 4s, 8s, 16s, 28s, 28s}) {
            world.advance(2s);
            fall();
            EXPECT_EQ(startsWithin(pause - 0.5s), 0) << pause.count();
            EXPECT_EQ(startsWithin(0.5s), 1) << pause.count();
        }
        // Half a minute after its rise a tunnel may be raised anew in any case.
        world.advance(25s);
        fall();
        EXPECT_EQ(startsWithin(4.5s), 0);
        EXPECT_EQ(startsWithin(0.5s), 1);

        world.advance(30s);
        fall();
        EXPECT_EQ(startsWithin(0s), 1);
    }
}

TEST_F(OnDemandTest, WaitsForANetworkAndAfterALoginForTheKeychain)
{
    const auto path = world.network.path.get();
    world.network.path = NetworkPath();
    arm();
    EXPECT_EQ(startsWithin(600s), 0);
    // The network is back from here on, so only the locked keychain can hold the start back.
    world.keychain.locked = true;
    world.network.path = path;
    EXPECT_EQ(startsWithin(600s), 0);
    // As on Plasma, whose login has opened it.
    world.keychain.opensUnasked = true;
    EXPECT_EQ(startsWithin(4s), 1);
    EXPECT_EQ(world.keychain.timesAsked, 1);

    // Once the keychain has been open, a later lock delays nothing.
    world.keychain.locked = true;
    vpn.drop(refusal);
    EXPECT_EQ(startsWithin(1s), 1);
}

TEST_F(OnDemandTest, AStopHoldsItBackUntilTheNextStartOrForAMinute)
{
    arm();
    tunnel.stop();
    EXPECT_EQ(startsWithin(59s), 0);
    EXPECT_EQ(startsWithin(1s), 1);

    // A program's start lifts the hold, so the fall right after it is repaired within a second
    // instead of a minute.
    tunnel.stop();
    await(tunnel.start());
    settle();
    vpn.drop(refusal);
    EXPECT_EQ(startsWithin(1s), 1);

    tunnel.stop();
    arm(false);
    EXPECT_EQ(startsWithin(600s), 0);
}

TEST_F(OnDemandTest, ARefusalWaitsForThePersonsWish)
{
    auto unwanted = refusal;
    // The error names a setting, and the next attempt waits until that is true.
    unwanted.waitsFor = {"group", "wanted"};
    Defaults::suite("group").set("wanted", false);
    vpn.failingStarts << unwanted;
    arm();
    EXPECT_EQ(startsWithin(600s), 0);
    Defaults::suite("group").set("wanted", true);
    EXPECT_EQ(startsWithin(2s), 1);
}

TEST_F(OnDemandTest, WhatCannotSucceedIsNotRepeatedUntilAProgramStartsIt)
{
    auto hopeless = refusal;
    hopeless.isFinal = true;
    // The first refusal is final and stops the attempts. The program's start then meets the
    // second, an ordinary one, and a retry succeeds: two starts.
    vpn.failingStarts = {hopeless, refusal};
    arm();
    EXPECT_EQ(startsWithin(600s), 0);
    vpn.raise();
    EXPECT_EQ(startsWithin(600s), 2);
}
