// The VPN service, the extension and the stand-in engine as real processes.

#include "DevService/testing/LiveWorld.h"
#include "Platform/files/Files.h"
#include "Platform/json/Json.h"
#include "Platform/process/Program.h"
#include "Platform/testing/FullDisk.h"
#include "Platform/testing/OtherProcess.h"
#include "Platform/vpn/VPNClient.h"
#include "Platform/vpn/VPNMessages.h"
#include "TAVICore/account/SignInAPI.h"
#include "TAVICore/credentials/SharedAuthKeychain.h"
#include "TAVICore/tunnel/DesiredState.h"
#include "TAVICore/tunnel/TunnelConfigFile.h"
#include "TAVICore/tunnel/TunnelRecords.h"
#include "TAVICore/tunnel/ZuriruEntryRecord.h"
#include "TAVICore/tunnel/ZuriruLifeRecord.h"
#include "TAVICore/tunnel/ZuriruLogFiles.h"

#include <gtest/gtest.h>

#include <QDBusMessage>

#include <csignal>
#include <systemd/sd-bus.h>
#include <unistd.h>

namespace {

using enum TunnelStatus;
using Statuses = QList<TunnelStatus>;

/// A program with a saved profile.
struct Live : LiveWorld {
    // The members below are initialised before this body runs, so the profile is already saved and
    // the observer is in place when settle() is called.
    explicit Live(const Options &options = {}) : LiveWorld(options) { settle(); }

    // Takes statuses off the front of `seen` and leaves later ones for the next call: with
    // connecting, connected, disconnecting seen and the first two wanted, disconnecting remains.
    // If too few arrive in time, the shorter list fails the comparison. The default argument is
    // evaluated at the call, so a failure names the line of the test.
    void expect(const Statuses &wanted, std::source_location at = std::source_location::current())
    {
        waitUntil([&] { return seen.size() >= wanted.size(); });
        EXPECT_EQ(seen.mid(0, wanted.size()), wanted) << "line " << at.line();
        seen = seen.mid(wanted.size());
    }
    void arm(bool isArmed)
    {
        profile.isOnDemandEnabled = isArmed;
        profile = await(vpn.save(profile));
    }
    void signIn()
    {
        SharedAuthKeychain::setAppPrefix("com.tavione.vpn");
        SharedAuthKeychain::saveToken(await(api::authWithDevice("pc", "PC", "macos")).token);
    }
    /// A start on demand would have been told before the answer to a later call.
    void expectToStayDown()
    {
        await(vpn.loadAll());
        await(vpn.loadAll());
        EXPECT_EQ(seen, Statuses());
    }

    // The order of these members matters: saving needs `vpn`, the connection needs the saved
    // profile, and `seen` has to exist before the callback that appends to it.
    VPNClient &vpn = VPNClient::shared();
    VPNProfile profile = await(vpn.save(liveProfile(service)));
    VPNConnection &tunnel = vpn.connection(profile);
    Statuses seen;
    const Observation seeing = vpn.observeStatus([this](const QString &, TunnelStatus status) { seen << status; });
};

/// The service asks the machine itself, and starts nothing on demand without a way out.
bool isOnline()
{
    // This world ends with the function, before a test builds its own Live.
    const World world;
    return Network::shared().path->isSatisfied();
}

} // namespace

TEST(LiveTunnelTest, NothingIsSavedWithoutPermission)
{
    LiveWorld world({.permission = false});
    try {
        await(VPNClient::shared().save(liveProfile(world.service)));
        ADD_FAILURE() << "saved";
    } catch (const VPNError &error) {
        EXPECT_TRUE(error.is(VPNError::configurationReadWriteFailed));
    }
    // The refused save must not have left a profile behind.
    EXPECT_TRUE(await(VPNClient::shared().loadAll()).isEmpty());

    world.vpnService.end();
    EXPECT_THROW(await(VPNClient::shared().loadAll()), VPNError) << "a service that can't start gives no empty list";
}

TEST(LiveTunnelTest, RisesAnswersAndSurvivesTheProgramThatStartedIt)
{
    Live live;
    // Name and request are prepared here, so that the other process needs nothing but plain sd-bus
    // calls on a connection of its own.
    const auto name = VPNBus::name().toUtf8();
    const auto request = encode(VPNRequest{VPNRequest::Operation::start, live.profile.id()});
    OtherProcess application([&] {
        sd_bus *bus = nullptr;
        sd_bus_open_user(&bus);
        sd_bus_call_method(bus, name.constData(), VPNBus::path, VPNBus::interface, VPNBus::callMethod, nullptr, nullptr,
                           "s", request.constData());
        // Keeps the caller and its bus connection alive until it is killed below, so the tunnel
        // rises while the caller still exists.
        pause();
    });
    live.expect({connecting, connected});
    application.kill();

    // The program that asked for the tunnel is dead by now, so each answer from here on shows that
    // the tunnel does not depend on it.
    EXPECT_EQ(await(live.tunnel.sendMessage("ping")), "pong");
    EXPECT_EQ(decode<QJsonObject>(*await(live.tunnel.sendMessage("getStats")))["status"], "connected");
    EXPECT_GT(await(live.tunnel.traffic())->receivedBytes, 0u);
    EXPECT_EQ(live.service.tunnels(), QStringList{"nl-ams.localhost"});
    EXPECT_EQ(ZuriruEntryRecord::lastEntry()->address, live.service.catalogue.entryFor("").addresses.first());

    const auto network = live.tunnel.networkSettings().value();
    EXPECT_EQ(network.mtu, 1420);
    // One default route for each address family: neither IPv4 nor IPv6 traffic may pass beside the
    // tunnel.
    EXPECT_EQ(network.ipv4.includedRoutes + network.ipv6.includedRoutes, (QStringList{"0.0.0.0/0", "::/0"}));

    const auto extension = live.extensionId();
    // The start is requested right behind the stop, without waiting for `disconnected`. The four
    // statuses show that the old run ends before the new one begins, and the unchanged process id
    // that the extension is used again.
    live.tunnel.stop();
    await(live.tunnel.start());
    live.expect({disconnecting, disconnected, connecting, connected});
    EXPECT_EQ(live.extensionId(), extension);

    // The end of a session signals all its processes.
    kill(pid_t(extension), SIGTERM);
    live.vpnService.end();
    live.expect({disconnecting, disconnected});
    // Neither may be left: an ending session is no error, and a tunnel that is down has no network
    // settings.
    EXPECT_FALSE(live.tunnel.lastError() || live.tunnel.networkSettings());
    EXPECT_EQ(lastCleanStopReason(), "12");
    // Signal 0 delivers nothing and only asks whether the process can be signalled, so a result
    // other than 0 means here that the extension has gone.
    EXPECT_NE(kill(pid_t(extension), 0), 0);
}

TEST(LiveTunnelTest, ComesBackWhenArmedAndStaysDownWhenNot)
{
    if (!isOnline())
        GTEST_SKIP() << "this machine has no network";
    Live live;
    // Nobody calls start() in this test. Arming the profile has to be enough, both for the first
    // rise and after each of the two kills.
    live.arm(true);
    live.expect({connecting, connected});
    live.killExtension();
    live.expect({disconnected, connecting, connected});
    live.killVPNService();
    live.expect({disconnected, connecting, connected});
    // Tunnels of the killed processes may still be listed at the node for a moment, so this waits
    // until only the present one is left.
    waitUntil([&] { return live.service.tunnels().size() == 1; });

    // Disarmed before the engine dies, so the same kind of loss that was repaired above must now
    // leave the tunnel down.
    live.arm(false);
    live.service.troubles = {{.engine = EngineTrouble::die}};
    live.expect({disconnected});
    live.expectToStayDown();
    EXPECT_EQ(live.extensionId(), 0);

    live.service.troubles.clear();
    // With the trouble cleared, the desired state is the only thing left that can refuse the
    // start. The start it refuses must keep the error of the engine's death as the last one.
    DesiredState::set(false, "test");
    live.arm(true);
    live.expect({connecting, disconnected});
    EXPECT_TRUE(live.tunnel.lastError()->is(VPNError::extensionLost)) << "a refusal hides no earlier reason";
    // Changing the desired state is enough for the next attempt; the profile is neither saved nor
    // started again.
    DesiredState::set(true, "test");
    live.expect({connecting, connected});
}

TEST(LiveTunnelTest, ANodeThatDropsItsTunnelsIsLeftInPeaceForLongerEachTime)
{
    if (!isOnline())
        GTEST_SKIP() << "this machine has no network";
    Live live;
    live.arm(true);
    // Each round lets a risen tunnel fail and measures the time until the next status. The rounds
    // must take more than 0.8 s and then 1.6 s, so the second pause has to be longer than the
    // first.
    for (const auto pause : {1s, 2s}) {
        live.expect({connecting, connected});
        live.service.troubles = {{.engine = EngineTrouble::fail}};
        live.expect({reasserting, disconnecting, disconnected});
        // Cleared before the pause is over, so that the next attempt succeeds.
        live.service.troubles.clear();
        // Read only after `disconnected` was noticed, so the measured time can be a little shorter
        // than the real pause. The factor 0.8 leaves room for that.
        const auto fallenAt = Clock::shared().uptime();
        // Only looks at `seen` and takes nothing, since the expect() of the next round, or the one
        // after the loop, needs this status.
        waitUntil([&] { return !live.seen.isEmpty(); });
        EXPECT_GT(Clock::shared().uptime() - fallenAt, pause * 0.8);
    }
    live.expect({connecting, connected});
}

TEST(LiveTunnelTest, AStoredProfileConnectsOnAFullDisk)
{
    Live live;
    // Written while there is still room, so the connection below can find its configuration stored
    // already.
    TunnelConfigFile::write(live.profile.configuration["config"]);
    const FullDisk forTheServiceAndItsExtension(live.vpnService.processId());
    // Saving an unchanged profile has to work on a full disk, whereas the changed name below has
    // to fail.
    live.profile = await(live.vpn.save(live.profile));
    await(live.tunnel.start());
    live.expect({connecting, connected});
    live.profile.name = "Renamed";
    EXPECT_THROW(await(live.vpn.save(live.profile)), VPNError);
    // The failed save must leave the earlier file whole, with the old name in it.
    EXPECT_TRUE(Files::read(*Files::shared().container(VPNBus::name()) + "/profiles.json")->contains("Live"));
}

TEST(LiveTunnelTest, TheExtensionAsksTheServiceByItselfAndMoves)
{
    Live live;
    live.signIn();
    // The trouble concerns this one host and stays for the whole test, so the second start can
    // only succeed at another node.
    live.service.troubles = {{.host = "nl-ams.localhost", .engine = EngineTrouble::fail}};
    await(live.tunnel.start());
    live.expect({connecting, disconnected});
    // The assignment may be stored after the tunnel has fallen. The second start depends on it, so
    // the test ends here if it never comes.
    ASSERT_TRUE(waitUntil([] { return PendingAssignment::stored().has_value(); }));

    await(live.tunnel.start());
    live.expect({connecting, connected});
    EXPECT_EQ(live.service.tunnels(), QStringList{"de-fra.localhost"});
    EXPECT_EQ(AppliedNode::host(), "de-fra.localhost");
}

TEST(LiveTunnelTest, TheProviderHearsOfSleepAndWakeInPairs)
{
    auto bus = LiveWorld::bus();
    // The test plays the login manager itself, and takes its name before the service and the
    // extension start.
    ASSERT_TRUE(bus.registerService("org.freedesktop.login1"));
    Live live;
    const auto tell = [&](bool isAsleep) {
        bus.send(
            QDBusMessage::createSignal("/org/freedesktop/login1", "org.freedesktop.login1.Manager", "PrepareForSleep")
            << isAsleep);
    };
    const auto log = [] { return Files::read(*ZuriruLogFiles::current()).value_or(""); };
    await(live.tunnel.start());
    live.expect({connecting, connected});
    // A waking without a sleep, a sleep, the same sleep again, then the real waking: only one pair
    // may reach the log.
    for (const bool isAsleep : {false, true, true, false})
        tell(isAsleep);
    waitUntil([&] { return log().contains("Woken"); });
    EXPECT_EQ(log().count("Going to sleep"), 1);
    // indexOf() finds the first "Woken", so this also fails if the waking before any sleep was
    // logged.
    EXPECT_GT(log().indexOf("Woken"), log().indexOf("Going to sleep"));
}

TEST(LiveTunnelTest, WithoutAnEngineNothingRises)
{
    Live live({.hasEngine = false});
    // The start itself is accepted; the failure is told later, by the statuses and the last error.
    await(live.tunnel.start());
    live.expect({connecting, disconnected});
    EXPECT_STREQ(live.tunnel.lastError()->what(), "ZuriruExt -5: No tunnel engine is installed");
    EXPECT_TRUE(live.tunnel.lastError()->isFinal);
}

TEST(LiveTunnelTest, OnlyTheBrandsTunnelIsStarted)
{
    Live live;
    for (const auto &provider : {QString("/bin/cat"), Program::shared().extensions.value("StatusWidget").toString()}) {
        // Activation refuses such a provider at once. Saving a profile with it succeeds, and the
        // refusal comes when the tunnel is started.
        EXPECT_THROW(await(live.vpn.activate(provider)), VPNError);
        live.profile.provider = provider;
        live.profile = await(live.vpn.save(live.profile));
        await(live.tunnel.start());
        live.expect({connecting, disconnected});
        EXPECT_TRUE(live.tunnel.lastError()->is(VPNError::extensionLost));
    }
}
