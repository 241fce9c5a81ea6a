#pragma once

#include "Platform/defaults/Defaults.h"
#include "Platform/desktop/Quitting.h"
#include "Platform/process/Program.h"
#include "Platform/testing/TestVPN.h"
#include "Platform/texts/Texts.h"
#include "TAVICore/account/CurrentAccount.h"
#include "TAVICore/account/SilentSignIn.h"
#include "TAVICore/api/APIClient.h"
#include "TAVICore/credentials/SharedAuthKeychain.h"
#include "TAVIONE/launch/Launch.h"
#include "TAVIONE/shell/MacWindowManager.h"
#include "TAVIONE/tests/ConnectionTest.h"
#include "TAVIUIKit/testing/Hands.h"

/// The whole application on a computer that has never run it.
class LaunchFixture : public ConnectionTest {
protected:
    using enum MacWindowManager::Kind;

    LaunchFixture()
    {
        // Without an address to go to, client events stay where events() finds them.
        Program::shared().settings.remove("EventsURL");
        APIClient::shared().clearAuthToken();
        SharedAuthKeychain::setAppPrefix("com.tavione.vpn");
        // Drawing what moves would take most of the time.
        world.desktop.reducesMotion = true;
    }

    /// Stores what the first run of a guest leaves behind.
    static void haveRunBefore()
    {
        await(signInSilently());
        for (const auto *step : {"hasGivenDataConsent", "hasShownAppleSignInGate", "hasCompletedMacInitSetup"})
            Defaults::standard().set(step, true);
    }
    void launch()
    {
        application.emplace();
        QObject::connect(&*application, &Launch::ended, [this] { ended = true; });
        drain();
    }

    /// Lets time pass until the window is open.
    Hands at(MacWindowManager::Kind kind)
    {
        if (!passUntil([&] { return windows.window(kind); }))
            throw std::runtime_error("no such window among: " + openWindows().toStdString());
        return Hands(*windows.window(kind));
    }
    /// Names the open windows, as in "Main Gate".
    QString openWindows() const
    {
        const auto kinds = QMetaEnum::fromType<MacWindowManager::Kind>();
        QStringList names;
        for (int i = 0; i < kinds.keyCount(); ++i) {
            if (windows.window(MacWindowManager::Kind(kinds.value(i))))
                names << kinds.key(i);
        }
        return names.join(' ');
    }
    void closeByHand(MacWindowManager::Kind kind)
    {
        windows.window(kind)->close();
        drain();
    }
    static bool isSignedIn() { return CurrentAccount::shared().isSignedIn(); }
    bool comesUpForThePerson()
    {
        const auto &vpn = VPNManager::shared();
        return passUntil([&] { return vpn.displayStatus() == VPNStatus::connected && !vpn.isOnServiceChannel(); });
    }

    MacWindowManager &windows = MacWindowManager::shared();
    std::optional<Launch> application;
    bool ended = false;
};
