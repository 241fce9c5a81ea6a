// The tunnel extension, which the VPN service starts to raise a tunnel.

#include "Platform/process/Program.h"
#include "Platform/world/World.h"
#include "TAVICore/catalogue/VPNEntries.h"
#include "TAVICore/credentials/SharedAuthKeychain.h"
#include "TAVICore/hosts/APIHosts.h"
#include "ZuriruExt/provider/PacketZuriruProvider.h"
#include "ZuriruExt/provider/TunnelLog.h"

int main(int argc, char **argv)
{
    QCoreApplication::setApplicationName("ZuriruExt");
    const QCoreApplication application(argc, argv);
    const World world;
    Program::beginLog();
    TunnelLog::noteProcessStart();

    SharedAuthKeychain::setAppPrefix(Program::shared().brandIdentifier);
    VPNEntries::shared().enabled = SignedAPIHosts::shared().enabled;
    APIHosts::shared().route = Route::OutsideTunnel;
    return runTunnelExtension([](TunnelHost &host) { return std::make_unique<PacketZuriruProvider>(host); });
}
