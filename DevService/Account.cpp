// The signed-in account, its devices, and the links to its pages on the web.

#include "DevService/DevService.h"

void DevService::addAccount()
{
    operations_.on("GET /user/profile", [this](const Call &call) { return accounts.signedIn(call).profile; });
    // Both fields are optional: an empty one leaves the profile's value as it is.
    operations_.on("PUT /user/profile", [this](const Call &call) {
        auto &account = accounts.signedIn(call);
        if (const auto name = call.text("name"); !name.isEmpty())
            account.profile.name = name;
        if (const auto email = call.text("email"); !email.isEmpty()) {
            // The comparison with the caller's own account lets people send their present address
            // again, also in other capitals, since find() ignores case.
            if (const auto *owner = accounts.find(Accounts::email, email); owner && owner != &account)
                throw Refusal(409, "EMAIL_TAKEN", "This address belongs to another account");
            // Linking does more than store the address: it also turns on sign-in by email and ends
            // the placeholder.
            Accounts::link(account, Accounts::email, email);
        }
        return account.profile;
    });
    operations_.on("DELETE /user/account", [this](const Call &call) { accounts.remove(accounts.signedIn(call)); });

    operations_.on("GET /user/devices", [this](const Call &call) {
        return UserDevicesResponse{true, accounts.devicesOf(accounts.signedIn(call))};
    });
    // The id is the one that the list of devices shows, not the key under which the device calls.
    operations_.on("DELETE /user/devices/*",
                   [this](const Call &call) { accounts.removeDevice(accounts.signedIn(call), call.item); });
    operations_.on("POST /device/register", [this](const Call &call) {
        // Called only to refuse those who are not signed in. Registering creates or refreshes the
        // device's record but does not move it into the account; Accounts::enter() does that.
        accounts.signedIn(call);
        return DeviceRegisterResponse{.success = true, .deviceId = accounts.device(call).id.toLongLong()};
    });

    operations_.on("POST /auth/link/generate", [this](const Call &call) {
        accounts.signedIn(call);
        // The link is said to end 300 seconds, or five minutes, from now.
        return AuthDeeplinkResponse{true, origin() + "/dev/cabinet", (Operations::now() + 300s).toString(Qt::ISODate)};
    });
    operations_.on("GET /dev/cabinet", [](const Call &) {
        TestAnswer page{.body = "<h1>My account</h1><p>The service's own pages would be here.</p>"};
        page.headers.set("Content-Type", "text/html");
        return page;
    });
}
