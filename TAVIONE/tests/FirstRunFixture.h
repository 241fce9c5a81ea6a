#pragma once

#include "Platform/desktop/Tray.h"
#include "TAVICore/configurations/SubscriptionStore.h"
#include "TAVICore/credentials/KeychainHelper.h"
#include "TAVIONE/connection/restricted/RestrictedAreaInitController.h"
#include "TAVIONE/launch/Presence.h"
#include "TAVIONE/tests/LaunchFixture.h"

/// What a person does on the way to their first connection.
class FirstRun : public LaunchFixture {
protected:
    void agree()
    {
        launch();
        at(Consent).click(localized("consent_agree"));
    }
    void allowTheVPN() { at(Gate).click(localized("vpn_gate_agree")); }
    void signInByCode(const QString &address)
    {
        auto hands = at(Auth);
        hands.type("email", address);
        hands.click("requestCode");
        if (world.vpn.profiles().isEmpty())
            allowTheVPN();
        ASSERT_TRUE(passUntil([&] { return hands.sees("code"); }));
        at(Auth).type("code", service.emailCodes[address].digits);
    }
    /// Makes the service silent on every host, except while a tunnel is up.
    void blockTheService()
    {
        service.lendServiceAccount();
        service.troubles = {{.silent = true}};
        blocking_ = world.vpn.observeStatus([this](const QString &, TunnelStatus tunnel) {
            service.troubles = tunnel == TunnelStatus::connected ? QList<Trouble>() : QList<Trouble>{{.silent = true}};
        });
    }
    /// Stays so when the session's bus has answered that there is none.
    void haveATray()
    {
        tray_ = Tray::shared().isThere.observe([](bool isThere) {
            if (!isThere)
                Tray::shared().isThere = true;
        });
    }
    void reachTheSetup()
    {
        Defaults::standard().set("hasGivenDataConsent", true);
        Defaults::standard().set("hasShownAppleSignInGate", true);
        launch();
        // A second window keeps the program running when the setup's window closes.
        windows.showOnboardingWindow();
    }
    static bool isSetUp() { return Defaults::standard().get("hasCompletedMacInitSetup", false); }
    static qint64 userId() { return KeychainHelper::shared().getUserInfo().value().id; }

private:
    Observation blocking_, tray_;
};
