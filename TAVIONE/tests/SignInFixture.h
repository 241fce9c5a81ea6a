#pragma once

#include "Platform/defaults/Defaults.h"
#include "TAVICore/account/CurrentAccount.h"
#include "TAVICore/credentials/KeychainHelper.h"
#include "TAVICore/credentials/SharedAuthKeychain.h"
#include "TAVIONE/signin/AuthAdapter.h"
#include "TAVIONE/tests/ConnectionTest.h"

/// The connection's ground with a service channel, and with nobody signed in.
class SignInFixture : public ConnectionTest {
protected:
    SignInFixture()
    {
        service.lendServiceAccount();
        KeychainHelper::shared().deleteToken();
        SharedAuthKeychain::setAppPrefix("com.tavione.vpn");
        CurrentAccount::shared().publish();
        AuthAdapter::shared();
        vpn();
    }

    static bool isSignedIn() { return CurrentAccount::shared().isSignedIn(); }
    static UserInfo user() { return CurrentAccount::shared().state->user.value_or(UserInfo()); }
    static void passSignInScreen() { Defaults::standard().set("hasShownAppleSignInGate", true); }

    /// Makes an account at the service, as if it had been opened elsewhere, and returns its id.
    qint64 makeAccount(const QString &email, const QString &password = {})
    {
        auto &account = service.accounts.ofIdentity(Accounts::email, email, {});
        account.password = password;
        account.isKnown = true;
        return account.profile.id;
    }

    /// Makes the service silent, except while a tunnel is up.
    void blockDirectWay()
    {
        blocking_ = vpn().status.observe([this](const VPNStatus &status) {
            service.troubles = status == VPNStatus::connected ? QList<Trouble>() : QList<Trouble>{{.silent = true}};
        });
        settle();
    }

private:
    Observation blocking_;
};
