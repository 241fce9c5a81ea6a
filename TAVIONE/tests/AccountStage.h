#pragma once

#include "Platform/blockers/ContentBlockers.h"
#include "Platform/defaults/Defaults.h"
#include "Platform/desktop/LoginItem.h"
#include "Platform/desktop/Quitting.h"
#include "Platform/desktop/Tray.h"
#include "Platform/files/Files.h"
#include "Platform/notifications/Notifications.h"
#include "Platform/process/Program.h"
#include "Platform/testing/FullDisk.h"
#include "Platform/testing/TestVPN.h"
#include "Platform/trust/TrustRoots.h"
#include "TAVICore/brand/BrandConfig.h"
#include "TAVIONE/connection/profile/PermissionExplainer.h"
#include "TAVIONE/connection/restricted/RestrictedNetworkDetector.h"
#include "TAVIONE/launch/Launch.h"
#include "TAVIONE/shell/Questions.h"
#include "TAVIONE/tests/ConnectionTest.h"

/// A keychain that a full disk refuses: it still reads, but takes nothing, not even a removal. When it closes by
/// itself, a program still knows what it has read and written.
class DiskKeychain : public MemoryKeychain {
public:
    static constexpr int endless = std::numeric_limits<int>::max();
    /// How many more changes the disk takes.
    int room = endless;

    /// The next program knows nothing yet.
    void forgetKnown() { known_.clear(); }

protected:
    Answer readSecret(const KeychainItem &item) override
    {
        if (locked)
            return known_.contains(item) ? known_[item] : Answer{KeychainStatus::Unavailable};
        return known_[item] = MemoryKeychain::readSecret(item);
    }
    KeychainStatus addSecret(const KeychainItem &item, const QByteArray &secret) override
    {
        return change(item, [&] { return MemoryKeychain::addSecret(item, secret); });
    }
    KeychainStatus saveSecret(const KeychainItem &item, const QByteArray &secret) override
    {
        return change(item, [&] { return MemoryKeychain::saveSecret(item, secret); });
    }
    KeychainStatus removeSecret(const KeychainItem &item) override
    {
        return change(item, [&] { return MemoryKeychain::removeSecret(item); });
    }

private:
    KeychainStatus change(const KeychainItem &item, const std::function<KeychainStatus()> &make)
    {
        if (room == 0)
            return KeychainStatus::Unavailable;
        if (room != endless)
            --room;
        const auto status = make();
        readSecret(item);
        return status;
    }

    std::map<KeychainItem, Answer> known_;
};

/// A computer on which the application can be killed and started again. Each run of it has a world of its own; what
/// lies outside of the program lives on: disk, keychain, network, VPN service, and the stand-in for the service.
class AccountStage : public ConnectionTest {
protected:
    AccountStage()
    {
        qputenv("XDG_CONFIG_HOME", settings_.path().toUtf8());
        // Without an address to go to, client events stay here.
        Program::shared().settings.remove("EventsURL");
        // The person has allowed the VPN.
        const auto &brand = BrandConfig::current();
        world.vpn.add(
            {.name = brand.vpnProfileName, .serverAddress = brand.vpnServerLabel(), .provider = brand.zuriruBundleID});
    }
    ~AccountStage() override { kill(); }

    void launch()
    {
        const auto canaries = RestrictedNetworkDetector::shared().canaries;
        const std::tuple computer{&Clock::shared(),         static_cast<Keychain *>(&keychain),
                                  &Network::shared(),       &Desktop::shared(),
                                  &VPNClient::shared(),     &ContentBlockers::shared(),
                                  &Files::shared(),         &LoginItem::shared(),
                                  &Notifications::shared(), &TrustRoots::shared(),
                                  &Program::shared()};
        auto &run = run_.emplace();
        std::apply([&](auto *...parts) { (lend(run.world, *parts), ...); }, computer);
        run.world.provide(std::make_shared<DefaultsSuites>(DefaultsSuites::OnDisk));
        run.world.provide<Questions>(std::make_shared<Agreement>());
        RestrictedNetworkDetector::shared().canaries = canaries;
        run.tray = Tray::shared().isThere.observe([](bool isThere) {
            if (!isThere)
                Tray::shared().isThere = true;
        });
        run.application.emplace();
        VPNManager::shared().explainer().install({[]() -> Task<> { co_return; }});
        drain();
    }
    void quit()
    {
        bool hasEnded = false;
        QObject::connect(&*run_->application, &Launch::ended, [&] { hasEnded = true; });
        Quitting::shared().request();
        EXPECT_TRUE(passUntil([&] { return hasEnded; }));
        run_.reset();
        keychain.forgetKnown();
    }
    /// Nothing that the program still had to write reaches the disk.
    void kill()
    {
        const FullDisk full;
        run_.reset();
        keychain.forgetKnown();
    }

    /// Lets the disk be full, or have room again.
    void fillDisk(bool isFull)
    {
        keychain.room = isFull ? 0 : DiskKeychain::endless;
        isFull ? void(fullDisk_.emplace()) : fullDisk_.reset();
    }
    bool isDiskFull() const { return fullDisk_.has_value(); }

    DiskKeychain keychain;

private:
    /// The person's, to whatever the application asks in a dialog.
    struct Agreement : Questions {
        Task<int> ask(Question) override { co_return 0; }
    };
    struct Run {
        World world;
        Observation tray;
        std::optional<Launch> application;
    };
    template <class T> static void lend(World &world, T &part)
    {
        world.provide<T>(std::shared_ptr<T>(std::shared_ptr<void>(), &part));
    }

    const QTemporaryDir settings_;
    std::optional<FullDisk> fullDisk_;
    std::optional<Run> run_;
};
