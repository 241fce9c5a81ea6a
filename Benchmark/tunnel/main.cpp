// How long a start takes from the call to "connected" beyond the engine's own time, and what the tunnel's
// processes keep in memory at rest. Once ./run has built it: build/plain/Benchmark/TunnelBenchmark

#include "DevService/engine/StandInEngine.h"
#include "DevService/testing/LiveWorld.h"
#include "Platform/files/Files.h"
#include "Platform/tasks/Timing.h"
#include "Platform/tunnel/TunnelEngine.h"
#include "Platform/vpn/VPNClient.h"
#include "TAVICore/tunnel/TrustZuriruConfig.h"

namespace {

// Odd, so that there is a true middle: index 10 has ten rounds on either side.
constexpr int rounds = 21;

/// The middle one of all rounds, in milliseconds.
double measure(const std::function<void()> &rise, const std::function<void()> &fall)
{
    // Only the rise is timed. The fall comes after the timer has been read, and has to bring back
    // the state from which the next rise should start.
    QList<double> times;
    for (int i = 0; i < rounds; ++i) {
        QElapsedTimer timer;
        timer.start();
        rise();
        times << double(timer.nsecsElapsed()) / 1e6;
        fall();
    }
    std::ranges::sort(times);
    return times[rounds / 2];
}

void printMemory(const char *program, qint64 id)
{
    // Linux tells a process's memory here, as lines of a name, a tab and a value, which
    // simplified() turns into single spaces. If the file cannot be read, nothing is printed.
    for (const auto &line : Files::read(QString("/proc/%1/status").arg(id)).value_or("").split('\n')) {
        if (line.startsWith("VmRSS") || line.startsWith("RssAnon"))
            std::printf("%s at rest, %s\n", program, line.simplified().constData());
    }
}

} // namespace

int main(int argc, char **argv)
{
    const QCoreApplication application(argc, argv);
    LiveWorld world;
    const auto profile = await(VPNClient::shared().save(liveProfile(world.service)));
    auto &tunnel = VPNClient::shared().connection(profile);
    // The call that starts or stops the tunnel is not the end of the matter, so each round also
    // waits for the status that it should lead to.
    const auto until = [&](TunnelStatus status) { waitUntil([&] { return tunnel.status == status; }); };
    const auto rise = [&] {
        await(tunnel.start());
        until(TunnelStatus::connected);
    };

    // The baseline: the same kind of engine run inside this process, without the VPN client or the
    // extension around it.
    StandInEngine standIn;
    TunnelEngine engine(&standIn);
    const auto document = TrustZuriruConfig::parse(profile.configuration["config"])->tomlString();
    const auto readProfile = [&] { return QMap<QString, QString>{{"config", document}}; };
    const auto own = measure([&] { await(engine.start(document, readProfile)); }, [&] { await(engine.stop()); });
    // Killing the extension after each round makes the next rise pay for a new process. The warm
    // rounds below only stop the tunnel.
    const auto cold = measure(rise, [&] {
        world.killExtension();
        until(TunnelStatus::disconnected);
    });
    const auto warm = measure(rise, [&] {
        tunnel.stop();
        until(TunnelStatus::disconnected);
    });
    // The engine's median is taken off both others: with 5 ms alone and 45 ms cold, 40 ms would be
    // printed for a new process.
    std::printf("The engine alone: %.1f ms; beyond that with a new process %.1f ms, with a waiting one %.1f ms\n", own,
                cold - own, warm - own);

    // The last warm round left the tunnel down, so it is raised once more and given time to settle
    // before memory is read.
    rise();
    await(sleep(5s));
    printMemory("The extension", world.extensionId());
    printMemory("The VPN service", world.vpnService.processId());
}
