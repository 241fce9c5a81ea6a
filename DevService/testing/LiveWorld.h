#pragma once

#include "DevService/DevService.h"
#include "DevService/OwnVPNService.h"
#include "Platform/testing/TestWorld.h"
#include "Platform/vpn/VPNProfile.h"

/// In place of a TestWorld, for tests with real processes: the VPN service, the extension that it starts, and the
/// stand-in engine in that. All share this test's own bus, keychain, files and defaults; time is real, so wait with
/// waitUntil(). Only the desktop and this process's view of the network stay those of a test.
///
///     LiveWorld world;
///     … sign in at world.service, and connect through VPNClient::shared() …
///     waitUntil([&] { return world.service.tunnels() == QStringList{"de-fra.localhost"}; });
class LiveWorld {
public:
    struct Options {
        /// What the person answers to the VPN service's question.
        bool permission = true;
        bool hasEngine = true;
        /// Gives this process a TestClock; the others stay in real time.
        bool hasTestClock = false;
    };
    LiveWorld() : LiveWorld(Options()) {}
    explicit LiveWorld(const Options &options);
    ~LiveWorld();

    /// The bus of this test's session.
    static QDBusConnection bus();
    /// 0 while none runs.
    qint64 extensionId() const;
    void killExtension() const;
    /// It is started again, as the bus would do.
    void killVPNService() const;

private:
    /// The environment, before anything reads it.
    struct Home : QTemporaryDir {
        Home();
    } home_;
    World world_;

public:
    /// Null in real time.
    TestClock *const clock;
    TestNetwork &network;
    TestDesktop &desktop;
    DevService service;
    OwnVPNService vpnService;
};

/// A new profile for the real extension, with a link to the service's first entry.
VPNProfile liveProfile(DevService &service);
