// The ways to sign in and to link an identity to an account.

#include "DevService/DevService.h"
#include "Platform/identity/BrowserSignIn.h"
#include "TAVICore/account/AccountMerge.h"
#include "TAVICore/brand/BrandConfig.h"

#include <QRandomGenerator>

static QString randomText(int length, const QString &characters)
{
    QString text;
    // bounded() stays below its argument, so the index is within the text. `characters` must not
    // be empty.
    while (text.size() < length)
        text += characters[QRandomGenerator::global()->bounded(characters.size())];
    return text;
}

AuthResponse DevService::welcome(Accounts::Account &account, const Call &call, const QString &conflict)
{
    auto reply = accounts.enter(account, call, conflict);
    // Counted after enter(). An account with exactly `deviceLimit` devices still gets its
    // configuration; with more, the person is signed in without one, and `vpnConfig` stays empty.
    if (accounts.devicesOf(account).size() <= Accounts::deviceLimit)
        reply.vpnConfig = AuthVpnConfig{configLink(account, catalogue.entryFor(account.group))};
    return reply;
}

void DevService::mail(const QString &address, const QString &text)
{
    const QString rule(72, u'=');
    qInfo("\n\n%s\n    E-mail to %s:    %s\n%s\n", qPrintable(rule), qPrintable(address), qPrintable(text),
          qPrintable(rule));
}

void DevService::addSignIn()
{
    // A partner can't be asked here: whoever has his token comes in as a device.
    for (const auto *path : {"POST /auth/device", "POST /auth/b2b-token"})
        operations_.on(path, [this](const Call &call) { return welcome(accounts.ofDevice(call.deviceId()), call); });
    operations_.on("GET /auth/device-status", [this](const Call &call) {
        return QJsonObject{{"success", true}, {"hadAccount", accounts.hasDevice(call.query("deviceId"))}};
    });
    operations_.on("POST /auth/refresh", [this](const Call &call) {
        return AuthResponse{.success = true, .token = accounts.successorOf(call.token())};
    });

    operations_.on("POST /auth/register", [this](const Call &call) {
        const auto email = call.text("email").trimmed();
        // Needed because ofIdentity() also serves addresses that have an account, as after an
        // e-mail code. Without this check, registering would set a new password for that account.
        if (accounts.find(Accounts::email, email))
            throw Refusal(409, "EMAIL_TAKEN", "This address has an account");
        auto &account = accounts.ofIdentity(Accounts::email, email, call);
        account.password = call.text("password");
        if (const auto name = call.text("name"); !name.isEmpty())
            account.profile.name = name;
        return welcome(account, call);
    });
    operations_.on("POST /auth/login", [this](const Call &call) {
        auto *account = accounts.find(Accounts::email, call.text("email").trimmed());
        // An account that came from a code or a provider may have no password. Without the check
        // for an empty one, a request without a password would match it.
        if (!account || account->password.isEmpty() || account->password != call.text("password"))
            throw Refusal(401, "INVALID_CREDENTIALS", "Wrong address or password");
        return welcome(*account, call);
    });
    operations_.on("POST /auth/forgot-password", [this](const Call &call) {
        // An unknown address gets the same successful reply, only without a mail.
        if (auto *account = accounts.find(Accounts::email, call.text("email").trimmed())) {
            // Replaces the old password at once. The letters i, l and o are left out.
            account->password = randomText(8, "abcdefghjkmnpqrstuvwxyz");
            mail(*account->profile.email, "Your new password is " + account->password);
        }
    });

    // Nor can the providers of identities: a token stands for the address that it names, or else for itself.
    using Provider = std::tuple<QString, const char *, Accounts::Identity>;
    // Each round adds two operations, for instance "/auth/google" and "/auth/link-google". They
    // copy the name, the key and the identity, which end with the round.
    for (const auto &[name, token, identity] :
         {Provider("google", "idToken", Accounts::google), Provider("apple", "identityToken", Accounts::apple)}) {
        const auto person = [token](const Call &call) {
            // The argument of toString() is the fallback: it is used where the claims hold no text
            // under "email".
            return claimsOf(call.text(token))["email"].toString(call.text(token));
        };
        operations_.on("POST /auth/" + name, [=, this](const Call &call) {
            return welcome(accounts.ofIdentity(identity, person(call), call), call, "IDENTITY_TAKEN");
        });
        operations_.on("POST /auth/link-" + name, [=, this](const Call &call) {
            auto &account = accounts.signedIn(call);
            // Looked up before link(), as afterwards the account itself would be the owner. The
            // reply uses it to tell whether the identity was linked to this account already.
            const auto *owner = accounts.find(identity, person(call));
            // Linking one's own identity again is no conflict.
            if (owner && owner != &account)
                throw Refusal(409, "IDENTITY_TAKEN", "This belongs to another account");
            Accounts::link(account, identity, person(call));
            return LinkAccountResponse{true, true, owner == &account, account.profile};
        });
    }

    operations_.on("POST /auth/by-config-token", [this](const Call &call) {
        auto &account = accounts.withConfigToken(call.text("configToken"));
        // The token and the configuration come from here, so above the device limit this reply has
        // no configuration either.
        const auto reply = welcome(account, call);
        const auto &profile = account.profile;
        return AuthByConfigTokenResponse{.success = true,
                                         .token = reply.token,
                                         .user = ConfigTokenUser{profile.id, profile.email, profile.name,
                                                                 profile.registrationType, profile.isDeviceAccount()},
                                         .configs = {{{1, "trusttunnel", profile.createdAt}}},
                                         .vpnConfig = reply.vpnConfig};
    });
}

void DevService::addEmailCodes()
{
    // A code sent at 12:00:00 can be replaced from 12:00:30 on, and is refused as expired from
    // 12:10:00 on.
    constexpr auto lifetime = 600s;
    constexpr auto pause = 30s;
    constexpr int attempts = 5;

    operations_.on("POST /auth/request-code", [=, this](const Call &call) {
        const auto email = call.text("email").trimmed().toLower();
        // Makes an empty entry for a new address. Its invalid `sent` lets the first request
        // through, and its empty digits mean that no code was asked for.
        auto &code = emailCodes[email];
        const auto next = code.sent.isValid() ? code.sent + pause : Operations::now();
        // A second request 12 seconds after the first gives 30 - 12 = 18, which the reply names as
        // the time to wait. After exactly 30 seconds it is 0, and a new code is sent.
        if (const auto wait = Operations::now().secsTo(next); wait > 0)
            throw Refusal(429, {.error = "Too soon", .code = "CODE_RATE_LIMITED", .retryAfterSec = wait});
        // The earlier code stops working, and the attempts begin anew.
        code = {.digits = randomText(6, "0123456789"), .sent = Operations::now(), .attemptsLeft = attempts};
        mail(email, "Your code is " + code.digits);
        const auto *account = accounts.find(Accounts::email, email);
        return EmailCodeRequestResponse{.success = true,
                                        .accountExists = account != nullptr,
                                        .hasPassword = account && !account->password.isEmpty(),
                                        .codeTtlSec = lifetime.count(),
                                        .resendAfterSec = pause.count(),
                                        .attemptsAllowed = attempts};
    });
    operations_.on("POST /auth/verify-code", [=, this](const Call &call) {
        // Trimmed and put in lower case as in the request for the code, or else the entry would
        // not be found.
        const auto email = call.text("email").trimmed().toLower();
        auto &code = emailCodes[email];
        if (code.digits.isEmpty())
            throw Refusal(400, "CODE_NOT_REQUESTED", "No code was asked for");
        if (code.sent + lifetime <= Operations::now())
            throw Refusal(400, "CODE_EXPIRED", "The code is too old");
        // Stands before the comparison, so after five wrong codes the right one is refused too,
        // until a new code is sent.
        if (code.attemptsLeft == 0)
            throw Refusal(429, "CODE_TOO_MANY_ATTEMPTS", "Too many wrong codes");
        // Counts down before it replies: the first wrong code says that 4 attempts are left, the
        // fifth says 0.
        if (code.digits != call.text("code"))
            throw Refusal(400, {.error = "Wrong code", .code = "CODE_INVALID", .attemptsLeft = --code.attemptsLeft});
        // A person who must agree to a merge first sends the same code again.
        const auto reply = welcome(accounts.ofIdentity(Accounts::email, email, call), call);
        // Comes after welcome(), because a refusal there skips this line and leaves the code
        // valid. After a successful sign-in it can't be used again.
        emailCodes.remove(email);
        return reply;
    });
}

DevService::JoinCode DevService::joinCode(const Call &call) const
{
    const QStringList given{call.text("token"), call.text("shortCode")};
    for (const auto &code : joinCodes_) {
        // Either form is enough. A field that the request leaves out is an empty text here and
        // matches no code, as those from "/auth/qr/generate" are not empty. The short code must be
        // given whole, with its beginning and hyphens.
        if (code.end > Operations::now() && (given.contains(code.token) || given.contains(code.shortCode)))
            return code;
    }
    throw Refusal(404, "CODE_UNKNOWN", "This code is unknown or too old");
}

void DevService::addJoining()
{
    // Makes a code work only once. The operations call it last, so a refusal before it leaves the
    // code valid until its end.
    const auto forget = [this](const JoinCode &old) {
        joinCodes_.removeIf([&](const JoinCode &code) { return code.token == old.token; });
    };
    operations_.on("POST /auth/qr/generate", [this](const Call &call) {
        const QString characters = "ABCDEFGHJKMNPQRSTUVWXYZ23456789";
        QString shortCode = "TAVI";
        // Gives a text such as TAVI-7KQM-X2ZA-9HTB. The characters leave out I, L, O, 0 and 1.
        for (int group = 0; group < 3; ++group)
            shortCode += '-' + randomText(4, characters);
        // Remembers the account by its configToken, with which the account is looked up when the
        // code is used.
        const JoinCode code{randomText(32, characters), shortCode, accounts.signedIn(call).configToken,
                            Operations::now() + 30min};
        joinCodes_ << code;
        return QRGenerateResponse{code.token, code.shortCode, code.end,
                                  BrandConfig::current().urlScheme + "://merge?token=" + code.token};
    });
    operations_.on("POST /auth/qr/authorize", [=, this](const Call &call) {
        const auto code = joinCode(call);
        // The one who sends the code is merged into the account that shows it, not the other way
        // round.
        auto &from = accounts.signedIn(call);
        auto &into = accounts.withConfigToken(code.account);
        QRAuthorizeResponse reply;
        reply.success = true;
        // A preview only shows both sides. It merges nothing and keeps the code, so the same one
        // can be sent again to go through with it.
        if (call.flag("preview")) {
            const auto side = [](const APIUserProfile &profile) {
                return MergePreviewUser{profile.email, profile.emailIsPlaceholder, profile.name};
            };
            reply.sourceUser = side(from.profile);
            reply.targetUser = side(into.profile);
            return reply;
        }
        // Two devices of one account may meet here as well; then nothing is merged and both flags
        // are false.
        reply.accountSwitched = reply.merged = &from != &into;
        if (&from != &into)
            reply.mergedFrom = MergeFromInfo{accounts.merge(from, into)};
        // The caller's token is exchanged after the merge, and the reply describes the account
        // that remains.
        reply.token = accounts.successorOf(call.token());
        reply.user = into.profile;
        reply.survivorUserId = into.profile.id;
        forget(code);
        return reply;
    });
    // Takes the call by value, as its body is changed below.
    operations_.on("POST /auth/qr/login", [=, this](Call call) {
        const auto code = joinCode(call);
        // Who scans a code agrees by that: the request has no other way to say so.
        call.body["confirmMerge"] = true;
        // `code` is a copy, so it remains whole when forget() takes the original out of the list.
        const auto reply = welcome(accounts.withConfigToken(code.account), call);
        forget(code);
        return reply;
    });
    // Goes through joinCode() too, so a code that is unknown, expired or already used gives 404
    // instead of success.
    operations_.on("POST /auth/qr/cancel", [=, this](const Call &call) { forget(joinCode(call)); });
}
