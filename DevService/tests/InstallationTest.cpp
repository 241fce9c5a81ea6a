// What `cmake --install` leaves, as a session's bus finds it. INSTALLED_BUILD names another build than this one.

#include "DevService/testing/LiveWorld.h"
#include "Platform/defaults/Defaults.h"
#include "Platform/files/Files.h"
#include "Platform/json/Json.h"
#include "Platform/process/Program.h"
#include "Platform/testing/OtherProcess.h"
#include "Platform/testing/SecretSession.h"
#include "Platform/testing/TestWorld.h"
#include "Platform/vpn/BusVPNClient.h"
#include "Platform/vpn/VPNMessages.h"
#include "TAVICore/account/SilentSignIn.h"
#include "TAVICore/credentials/SharedAuthKeychain.h"
#include "TAVICore/protection/SafariContentRules.h"
#include "TAVIWidgetCore/snapshot/VPNWidgetSnapshot.h"

#include <gtest/gtest.h>

#include <QDBusConnectionInterface>

#include <csignal>
#include <sys/stat.h>

namespace {

/// Waits for the program's end while the stand-in goes on answering, and gives what it printed.
QByteArray endsWell(QProcess &program)
{
    waitUntil([&] { return program.state() == QProcess::NotRunning; });
    const auto errors = program.readAllStandardError();
    EXPECT_TRUE(program.error() == QProcess::UnknownError && program.exitCode() == 0 && !errors.contains("qrc:/"))
        << qPrintable(program.program()) << ": " << errors.data();
    return program.readAllStandardOutput();
}

QByteArray run(const QString &path, const QStringList &arguments)
{
    QProcess program;
    program.start(path, arguments);
    return endsWell(program);
}

void expectLaunchersToNameTheirPrograms(const QDir &prefix)
{
    for (const auto *entry : {"share/applications", "etc/xdg/autostart"}) {
        const auto file = QDir(prefix.filePath(entry)).entryInfoList({"*.desktop"}).value(0).filePath();
        const auto program = QString::fromUtf8(Files::read(file).value_or("")).section("Exec=\"", 1).section('"', 0, 0);
        EXPECT_TRUE(QFileInfo(program).isExecutable()) << entry;
    }
    const auto widget = prefix.filePath("libexec/tavi/StatusWidget");
    EXPECT_TRUE(QFileInfo(widget).isExecutable());
    for (const auto &launcher : QDir(prefix.filePath("share/applications")).entryInfoList({"*.desktop"})) {
        const auto text = QString::fromUtf8(Files::read(launcher.filePath()).value_or(""));
        EXPECT_TRUE(text.contains("Exec=\"" + widget + "\" --set off")) << qPrintable(text);
        EXPECT_TRUE(text.contains("\nName[de]=Trennen\n")) << qPrintable(text);
    }
}

void expectEverybodyToReadAllIn(const QString &prefix)
{
    for (QDirIterator all(prefix, QDir::AllEntries | QDir::NoDotAndDotDot, QDirIterator::Subdirectories);
         all.hasNext();) {
        const auto needed = all.nextFileInfo().isDir() ? QFile::ReadOther | QFile::ExeOther : QFile::ReadOther;
        EXPECT_TRUE(all.fileInfo().permissions().testFlags(needed)) << qPrintable(all.filePath());
    }
}

/// Leaves what a first run leaves: a session, a profile, the widget's snapshot and a list for the blocker.
void haveRunBefore(DevService &service, const QByteArray &blockerList)
{
    SharedAuthKeychain::setAppPrefix("com.tavione.vpn");
    await(signInSilently());
    for (const auto *step : {"hasGivenDataConsent", "hasShownAppleSignInGate", "hasCompletedMacInitSetup"})
        Defaults::standard().set(step, true);
    Files::replace(*Files::shared().container(VPNBus::name()) + "/profiles.json",
                   encode(QList<StoredProfile>{{"1", liveProfile(service)}}));
    VPNWidgetSnapshot{.fetchedAt = Clock::shared().date()}.save();
    Files::replace(*SafariContentRules::filePath(SafariContentRules::Blocker::ads), blockerList);
}

} // namespace

TEST(InstallationTest, TheInstalledProgramsFindEachOtherAndTheBusKeepsTheServiceAlive)
{
    const QDir build(qEnvironmentVariable("INSTALLED_BUILD", QCoreApplication::applicationDirPath() + "/.."));
    // Not in somebody's home, whose folders an installation leaves shut.
    const QTemporaryDir prefix("/tmp/installed-XXXXXX");
    // As an earlier version left it.
    for (const auto *folder : {"libexec", "share", "share/dbus-1"})
        mkdir(QFile::encodeName(prefix.filePath(folder)).constData(), 0700);
    QProcess install;
    // As administrators may have it.
    install.setChildProcessModifier([] { umask(077); });
    install.start("cmake", {"--install", build.path(), "--prefix", prefix.path(), "--strip"});
    ASSERT_TRUE(install.waitForFinished(-1) && install.exitCode() == 0) << install.readAllStandardError().data();
    expectEverybodyToReadAllIn(prefix.path());
    expectLaunchersToNameTheirPrograms(prefix.path());

    qputenv("XDG_DATA_DIRS", QFile::encodeName(prefix.filePath("share") + ":/usr/share"));
    qputenv("XDG_RUNTIME_DIR", QFile::encodeName(prefix.path()));
    for (const auto *variable : {"XDG_DATA_HOME", "XDG_CACHE_HOME"})
        qputenv(variable, QFile::encodeName(prefix.filePath(variable)));
    const World world;
    // Before the bus, whose services inherit its settings.
    DevService service;
    Program::shared().settings["TunnelEngine"] = build.absoluteFilePath("DevService/libStandInEngine.so");
    service.handOver(prefix.path(), false);
    SecretSession session;
    const auto serviceId = [&] { return session.bus().interface()->servicePid(VPNBus::name()).value(); };
    const QByteArray blockerList = R"([{"trigger":{"url-filter":"ads"},"action":{"type":"block"}}])";
    haveRunBefore(service, blockerList);

    EXPECT_EQ(run(prefix.filePath("libexec/tavi/BlockerExtension"), {"ads"}), blockerList);

    const auto widget = prefix.filePath("libexec/tavi/StatusWidget");
    ASSERT_EQ(serviceId(), 0);
    run(widget, {"--set", "on"});
    EXPECT_EQ(service.tunnels().size(), 1);
    run(widget, {"--set", "off"});
    waitUntil([&] { return service.tunnels().isEmpty(); });

    {
        BusVPNClient vpn(session.bus());
        const auto provider = liveProfile(service).provider;
        EXPECT_NO_THROW(await(vpn.activate(provider)));
        QFile extension(prefix.filePath("libexec/tavi/ZuriruExt"));
        const auto place = extension.fileName();
        ASSERT_TRUE(extension.rename(place + ".away"));
        EXPECT_THROW(await(vpn.activate(provider)), VPNError);
        extension.rename(place);
    }

    // The extension brings a killed service back, without any application.
    run(widget, {"--set", "on"});
    const auto first = serviceId();
    killProcess(first);
    waitUntil([&] { return service.tunnels().isEmpty() && serviceId() != 0 && serviceId() != first; });
    {
        // As a package may end it, while only a widget is there.
        const BusVPNClient vpn(session.bus());
        const auto second = serviceId();
        kill(pid_t(second), SIGTERM);
        waitUntil([&] { return serviceId() != 0 && serviceId() != second && service.tunnels().size() == 1; });
    }
    run(widget, {"--set", "off"});

    QProcess application;
    application.start(prefix.filePath("bin/tavi"), {});
    waitUntil([&] { return service.asked("/vpn/locations") > 0; });
    application.terminate();
    endsWell(application);

    // The service ends with its bus.
    const auto program = QString("/proc/%1/exe").arg(serviceId());
    session.end();
    waitUntil([&] { return !QFileInfo::exists(program); });
}
