#include "DevService/testing/LiveWorld.h"

#include "Platform/network/SystemNetwork.h"
#include "Platform/process/Program.h"
#include "Platform/testing/OtherProcess.h"
#include "Platform/testing/SecretSession.h"
#include "Platform/vpn/BusVPNClient.h"

namespace {

/// One for all tests of a process, since the libraries never forget the bus that they have met.
SecretSession &session()
{
    static std::optional<SecretSession> session;
    if (!session) {
        session.emplace();
        qAddPostRoutine([] { session.reset(); });
    }
    return *session;
}

/// It begins at the true time, by which the other processes read its stamps.
TestClock *provideTestClock(World &world)
{
    const auto clock = std::make_shared<TestClock>();
    clock->setNow(QDateTime::currentMSecsSinceEpoch() / 1000.0);
    world.provide<Clock>(clock);
    return clock.get();
}

OwnVPNService startVPNService(DevService &service, const QDir &home, const LiveWorld::Options &options)
{
    service.handOver(home, options.hasEngine);
    return {"test.VPNService", {options.permission ? "--permission=grant" : "--permission=refuse"}, LiveWorld::bus()};
}

} // namespace

LiveWorld::Home::Home()
{
    session().clear();
    for (const auto *variable : {"XDG_DATA_HOME", "XDG_CONFIG_HOME", "XDG_CACHE_HOME"})
        qputenv(variable, QFile::encodeName(filePath(variable)));
    qputenv(SystemNetwork::loopbackOnly, "1");
    // The test may play the login manager.
    qputenv("DBUS_SYSTEM_BUS_ADDRESS", qgetenv("DBUS_SESSION_BUS_ADDRESS"));
}

LiveWorld::LiveWorld(const Options &options)
    : clock(options.hasTestClock ? provideTestClock(world_) : nullptr),
      network(static_cast<TestNetwork &>(world_.provide<Network>(std::make_shared<TestNetwork>()))),
      desktop(static_cast<TestDesktop &>(world_.provide<Desktop>(std::make_shared<TestDesktop>()))),
      vpnService(startVPNService(service, home_.path(), options))
{
    world_.provide<VPNClient>(std::make_shared<BusVPNClient>(bus()));
}

LiveWorld::~LiveWorld()
{
    vpnService.end();
    for (const auto *variable : {"BRAND_SETTINGS", "SSL_CERT_FILE", "VPN_SERVICE_NAME"})
        qunsetenv(variable);
}

QDBusConnection LiveWorld::bus()
{
    return session().bus();
}

qint64 LiveWorld::extensionId() const
{
    return childOf(vpnService.processId());
}

void LiveWorld::killExtension() const
{
    killProcess(extensionId());
}

void LiveWorld::killVPNService() const
{
    killProcess(vpnService.processId());
}

VPNProfile liveProfile(DevService &service)
{
    VPNProfile profile;
    profile.name = "Live";
    profile.provider = Program::shared().extensions.value("ZuriruExt").toString();
    profile.configuration["config"] =
        service.configLink(service.accounts.ofDevice("pc"), service.catalogue.entryFor(""));
    return profile;
}
