/*
 * Follows one tunnel through start, messages, stop and failure, and checks the statuses that a
 * client sees, the reasons that the provider is given and the launches of the extension. The
 * provider's part is scripted: its starts and stops can fail or be held open until the test
 * finishes them. As statuses() empties its list, each check covers only what came since the last
 * one.
 */
#include "Platform/defaults/Defaults.h"
#include "Platform/tasks/Timing.h"
#include "VPNService/tests/ServiceFixture.h"

using TunnelTest = ServiceFixture;

TEST_F(TunnelTest, RisesAnswersAndStops)
{
    // The added byte is not valid UTF-8, and a message below contains a zero byte, so only a path
    // that keeps raw bytes passes.
    vpn.onMessage = [](QByteArray message) -> Task<std::optional<QByteArray>> {
        if (message == "slow")
            co_await sleep(5s);
        co_return message == "unknown" ? std::nullopt : std::optional(message + '\xff');
    };
    // No tunnel is up yet to take the message.
    EXPECT_EQ(codeOf(tunnel.sendMessage("ping")), 3);
    await(tunnel.start(QMap<QString, QString>()));
    EXPECT_EQ(statuses(), (Statuses{connecting, connected}));
    EXPECT_TRUE(vpn.starts[0].options) << "empty options are options";
    EXPECT_EQ(vpn.starts[0].profile.configuration["config"], "a");
    EXPECT_EQ(tunnel.deviceName(), "tun0");

    // The clock stands still, so this one stays open; the later messages must not wait for it, and
    // the stop must end it with an error.
    const auto slow = start(tunnel.sendMessage("slow"));
    EXPECT_EQ(await(tunnel.sendMessage(QByteArray("\0\n", 2))), QByteArray("\0\n\xff", 3));
    EXPECT_EQ(await(tunnel.sendMessage("unknown")), std::nullopt);
    // More than 32 bits can hold, which end at 4,294,967,295.
    vpn.traffic = {5'000'000'000, 7};
    EXPECT_EQ(await(tunnel.traffic()), vpn.traffic);

    vpn.setReasserting(true);
    vpn.setReasserting(true);
    vpn.setReasserting(false);
    // A start of a tunnel that is up changes nothing, just as the repeated reasserting above shows
    // only once.
    await(tunnel.start());
    EXPECT_EQ(statuses(), (Statuses{reasserting, connected}));

    tunnel.stop(StopReason::appUpdate);
    EXPECT_EQ(statuses(), (Statuses{disconnecting, disconnected}));
    EXPECT_EQ(vpn.stops, QList{StopReason::appUpdate});
    EXPECT_THROW(slow.result(), VPNError);
    EXPECT_FALSE(tunnel.lastError());
    EXPECT_EQ(tunnel.deviceName(), "");
    // The last count can still be read once the tunnel is down.
    EXPECT_EQ(await(tunnel.traffic()), vpn.traffic);
}

TEST_F(TunnelTest, AFailedStartIsNotStoppedAndACancelIsOnce)
{
    vpn.failingStarts << refusal;
    // The call itself succeeds; the failure shows in the status and in lastError().
    await(tunnel.start());
    EXPECT_EQ(statuses(), (Statuses{connecting, disconnected}));
    EXPECT_STREQ(tunnel.lastError()->what(), "Provider -7: no way");
    tunnel.stop();
    vpn.drop();
    EXPECT_EQ(statuses(), Statuses());
    EXPECT_TRUE(vpn.stops.isEmpty());

    raise();
    EXPECT_FALSE(tunnel.lastError());
    tunnel.stop();
    // The stop has not been carried out yet when the provider fails. It ends once, with the
    // failure as the reason, and the error is kept although a stop was asked for.
    vpn.drop(refusal);
    vpn.drop();
    EXPECT_EQ(statuses(), (Statuses{disconnecting, disconnected}));
    EXPECT_EQ(vpn.stops, QList{StopReason::providerFailed});
    EXPECT_EQ(tunnel.lastError()->code, -7);
}

TEST_F(TunnelTest, AReasonStaysUntilItIsOutOfDate)
{
    const auto text = [this] { return tunnel.lastError().value_or(VPNError()).text; };
    auto unwanted = VPNError("Provider", -4, "not wished");
    unwanted.waitsFor = {"group", "wanted"};
    Defaults::suite("group").set("wanted", false);
    profile.isOnDemandEnabled = true;
    await(vpn.save(profile));
    settle();
    // The drop leaves "no way" as the reason. On-demand's own start then meets the other refusal,
    // which must not replace it.
    vpn.failingStarts << unwanted;
    vpn.drop(refusal);
    world.advance(5s);
    EXPECT_EQ(text(), "no way") << "the refusal of on-demand's knock says less";
    EXPECT_EQ(vpn.starts.size(), 2);

    // The start now hangs at connecting, where the old reason still stands, since on-demand made
    // it and no program.
    vpn.holdsStarts = true;
    Defaults::suite("group").set("wanted", true);
    world.advance(5s);
    EXPECT_EQ(tunnel.status.get(), connecting);
    EXPECT_EQ(text(), "no way");
    vpn.finishStart(refusal);
    settle();
    // A program's start clears the reason at once, before its own outcome is known.
    await(tunnel.start());
    settle();
    EXPECT_EQ(tunnel.status.get(), connecting);
    EXPECT_FALSE(tunnel.lastError()) << "it would explain a start that hangs";
}

TEST_F(TunnelTest, AStopCutsAStartShort)
{
    vpn.holdsStarts = true;
    await(tunnel.start());
    settle();
    tunnel.stop();
    EXPECT_EQ(statuses(), (Statuses{connecting, disconnecting, disconnected}));
    EXPECT_EQ(vpn.stops, QList{StopReason::userInitiated});
    // A start that was cut short on request is no failure.
    EXPECT_FALSE(tunnel.lastError());

    // The stop comes before the provider has heard of the start, which is awaited only afterwards.
    vpn.holdsStarts = false;
    const auto started = tunnel.start();
    tunnel.stop();
    await(started);
    EXPECT_EQ(statuses(), (Statuses{connecting, disconnecting, disconnected}));
}

TEST_F(TunnelTest, AStartWaitsUntilTheOldTunnelIsDown)
{
    raise();
    vpn.holdsStops = true;
    tunnel.stop();
    // The call returns while the old tunnel is still going down; the new start is only noted and
    // runs after finishStop().
    await(tunnel.start());
    EXPECT_EQ(statuses(), Statuses{disconnecting});
    vpn.finishStop();
    EXPECT_EQ(statuses(), (Statuses{disconnected, connecting, connected}));

    tunnel.stop();
    await(tunnel.start());
    // Stops are still held, so this one cancels the start that waits, and nothing rises
    // afterwards.
    tunnel.stop();
    settle();
    vpn.finishStop();
    EXPECT_EQ(statuses(), (Statuses{disconnecting, disconnected}));
}

TEST_F(TunnelTest, AnotherProfileTakesThePlace)
{
    raise();
    auto &other = vpn.connection(vpn.add({.provider = "example.other"}));
    await(other.start());
    EXPECT_EQ(statuses(), (Statuses{disconnecting, disconnected}));
    // The first profile's tunnel is already gone, and its stop must not touch the one that took
    // its place.
    tunnel.stop();
    settle();
    EXPECT_EQ(other.status.get(), connected);
    EXPECT_EQ(vpn.stops, QList{StopReason::superceded});
    EXPECT_EQ(vpn.launches, 2);
}

TEST_F(TunnelTest, AnExtensionThatDiesOrHangsIsReplaced)
{
    raise();
    vpn.killExtension();
    // There is no disconnecting, since nobody is left to carry out a stop.
    EXPECT_EQ(statuses(), Statuses{disconnected});
    EXPECT_TRUE(tunnel.lastError()->is(VPNError::extensionLost));

    raise();
    vpn.holdsStops = true;
    tunnel.stop();
    await(tunnel.start());
    // A stop may take 20s. One second before that the start still waits; then the hanging
    // extension is given up and a new one launched, the third after the first and the one that
    // replaced the killed.
    world.advance(19s);
    EXPECT_EQ(statuses(), Statuses{disconnecting});
    world.advance(1s);
    EXPECT_EQ(statuses(), (Statuses{disconnected, connecting, connected}));
    EXPECT_EQ(vpn.launches, 3);
}

TEST_F(TunnelTest, TheExtensionStaysForAMinute)
{
    // Each pause follows its own round, so it shows in the next round's launches: after 59s the
    // extension is used again, after 60s a second one is needed. The ten minutes with the tunnel
    // up don't count.
    for (const auto &[pause, launches] : {std::pair(59s, 1), {59s, 1}, {60s, 1}, {0s, 2}}) {
        raise();
        world.advance(600s);
        EXPECT_EQ(vpn.launches, launches);
        tunnel.stop();
        world.advance(pause);
        EXPECT_EQ(statuses(), (Statuses{disconnecting, disconnected}));
    }
}
