// What `cmake --install` leaves, as a session's bus finds it.

#include "DevService/testing/LiveWorld.h"
#include "Platform/files/Files.h"
#include "Platform/json/Json.h"
#include "Platform/testing/OtherProcess.h"
#include "Platform/testing/SecretSession.h"
#include "Platform/testing/TestWorld.h"
#include "Platform/vpn/BusVPNClient.h"
#include "Platform/vpn/VPNMessages.h"

#include <gtest/gtest.h>

#include <QDBusConnectionInterface>

TEST(InstallationTest, TheBusStartsTheServiceAndAgainWhenItDiesWithoutAnyApplication)
{
    const QTemporaryDir prefix;
    QProcess install;
    install.start("cmake", {"--install", QCoreApplication::applicationDirPath() + "/..", "--prefix", prefix.path()});
    ASSERT_TRUE(install.waitForFinished(-1) && install.exitCode() == 0) << install.readAllStandardError().data();
    for (const auto *entry : {"share/applications", "etc/xdg/autostart"}) {
        const auto file = QDir(prefix.filePath(entry)).entryInfoList({"*.desktop"}).value(0).filePath();
        const auto program = QString::fromUtf8(Files::read(file).value_or("")).section("Exec=\"", 1).section('"', 0, 0);
        EXPECT_TRUE(QFileInfo(program).isExecutable()) << entry;
    }
    const auto widget = prefix.filePath("bin/StatusWidget");
    EXPECT_TRUE(QFileInfo(widget).isExecutable());
    for (const auto &launcher : QDir(prefix.filePath("share/applications")).entryInfoList({"*.desktop"})) {
        const auto text = QString::fromUtf8(Files::read(launcher.filePath()).value_or(""));
        EXPECT_TRUE(text.contains("Exec=\"" + widget + "\" --set off")) << qPrintable(text);
    }

    TestWorld world;
    DevService service;
    service.handOver(prefix.path());
    qputenv("XDG_DATA_DIRS", QFile::encodeName(prefix.filePath("share")));
    for (const auto *variable : {"XDG_DATA_HOME", "XDG_CACHE_HOME"})
        qputenv(variable, QFile::encodeName(prefix.filePath(variable)));
    SecretSession session;
    const auto serviceId = [&] { return session.bus().interface()->servicePid(VPNBus::name()).value(); };

    const auto profiles = *Files().container(VPNBus::name()) + "/profiles.json";
    Files::replace(profiles, encode(QList<StoredProfile>{{"1", liveProfile(service)}}));
    {
        BusVPNClient vpn(session.bus());
        auto &tunnel = vpn.connection(await(vpn.loadAll()).value(0));
        await(tunnel.start());
        waitUntil([&] { return tunnel.status == TunnelStatus::connected; });
    }
    const auto first = serviceId();
    killProcess(first);
    waitUntil([&] { return service.tunnels().isEmpty() && serviceId() != 0 && serviceId() != first; });

    // It ends with its bus.
    const auto program = QString("/proc/%1/exe").arg(serviceId());
    session.end();
    waitUntil([&] { return !QFileInfo::exists(program); });
}
