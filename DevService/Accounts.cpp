/*
 * Keeps accounts, devices and sessions in three maps, which refer to each other by account id and
 * device key. A sign-in first finds or creates an account; enter() then moves the calling device
 * into it, merges the account left behind where that applies, and has open() give out a token.
 * Later calls go back from the token through its session to the account. References handed out
 * point into the maps: they survive insertions, but not the removal or merging of their account.
 */
#include "DevService/Accounts.h"

#include "TAVICore/brand/BrandConfig.h"

// Each identity is a pair of pointers to profile members, so find(), link() and merge() work the
// same way for all three.
const Accounts::Identity Accounts::email{&APIUserProfile::hasEmailAuth, &APIUserProfile::email};
const Accounts::Identity Accounts::google{&APIUserProfile::hasGoogle, &APIUserProfile::googleEmail};
const Accounts::Identity Accounts::apple{&APIUserProfile::hasApple, &APIUserProfile::appleEmail};

JSON_FIELDS(Accounts::Account, profile, password, configToken, group, bypass, protection, blocked, isKnown)
JSON_FIELDS(Accounts::Device, info, account)
JSON_FIELDS(Accounts::Session, device, account, end, successor)

void Accounts::fields(JsonFields &json)
{
    // Accounts are stored as a list because each carries its own key, profile.id. The other two
    // maps have keys that their values do not hold, so they are stored as maps.
    QList<Account> accounts;
    for (const auto &[id, account] : accounts_)
        accounts << account;
    QMap devices(devices_);
    QMap sessions(sessions_);
    json(NAMED(accounts, devices, sessions));
    json("lastId", lastId_);
    // When writing, the copies have done their work; only reading has to carry them back into the
    // members.
    if (!json.isReading())
        return;
    for (const auto &account : accounts)
        accounts_[account.profile.id] = account;
    devices_ = devices.toStdMap();
    sessions_ = sessions.toStdMap();
}

Accounts::Account *Accounts::current(const Call &call)
{
    const auto token = call.token();
    if (token.isEmpty())
        return nullptr;
    if (!isOpen(token))
        throw Refusal(401, "UNAUTHORIZED", "This session has ended");
    // The lookup cannot miss: remove() erases an account's sessions along with it, and merge()
    // hands them to the account that stays.
    return &accounts_.at(sessions_.at(token).account);
}

Accounts::Account &Accounts::signedIn(const Call &call)
{
    if (auto *account = current(call))
        return *account;
    throw Refusal(401, "UNAUTHORIZED", "Not signed in");
}

Accounts::Account &Accounts::create()
{
    const auto id = ++lastId_;
    // The id makes the address unique: account 7 gets guest-7 and the brand's first placeholder
    // suffix.
    const auto email = QStringLiteral("guest-%1").arg(id) + BrandConfig::current().placeholderEmailSuffixes.first();
    auto &account = accounts_[id];
    account.profile = {.id = id,
                       .email = email,
                       .emailIsPlaceholder = true,
                       .createdAt = Operations::now(),
                       .registrationType = "device",
                       .hasGoogle = false,
                       .hasApple = false,
                       .hasTelegram = false,
                       .hasEmailAuth = false,
                       .role = "user"};
    account.configToken = QUuid::createUuid().toString(QUuid::Id128);
    return account;
}

Accounts::Account *Accounts::find(const std::function<bool(const Account &)> &isMeant)
{
    for (auto &[id, account] : accounts_) {
        if (isMeant(account))
            return &account;
    }
    return nullptr;
}

Accounts::Account *Accounts::find(const Identity &identity, const QString &name)
{
    return find([&](const Account &account) {
        const auto &profile = account.profile;
        // The flag is optional, and an unset one does not equal true. That check comes first, so
        // the name is read only where link() has set both. compare() gives 0 for equal names,
        // hence the negation.
        return profile.*identity.isLinked == true && !(profile.*identity.name)->compare(name, Qt::CaseInsensitive);
    });
}

Accounts::Account &Accounts::withConfigToken(const QString &token)
{
    if (auto *account = find([&](const Account &account) { return account.configToken == token; }))
        return *account;
    throw Refusal(404, "NOT_FOUND", "No such configuration");
}

Accounts::Account &Accounts::ofDevice(const QString &id)
{
    const auto device = devices_.find(id);
    // Ids start at 1, so 0 stands for no account. An unknown device and one that was registered
    // but never entered an account both end up with a new one.
    const auto account = accounts_.find(device == devices_.end() ? 0 : device->second.account);
    return account == accounts_.end() ? create() : account->second;
}

Accounts::Account &Accounts::ofIdentity(const Identity &identity, const QString &name, const Call &call)
{
    if (auto *known = find(identity, name))
        return *known;
    auto *asking = current(call);
    // The caller's account takes the identity only if it has none of that kind. Someone signed in
    // with one Google identity who brings another unknown one gets a new account instead of losing
    // the first.
    auto &account = asking && asking->profile.*identity.isLinked != true ? *asking : create();
    link(account, identity, name);
    return account;
}

void Accounts::link(Account &account, const Identity &identity, const QString &name)
{
    account.profile.*identity.isLinked = true;
    account.profile.*identity.name = name;
    // Only a proven email replaces the guest address. Linking Google or Apple alone leaves the
    // placeholder in place.
    account.profile.emailIsPlaceholder = account.profile.hasEmailAuth != true;
}

void Accounts::remove(const Account &account)
{
    // Copied because the reference may lie in the very entry that is erased last.
    const auto id = account.profile.id;
    std::erase_if(sessions_, [=](const auto &session) { return session.second.account == id; });
    std::erase_if(devices_, [=](const auto &device) { return device.second.account == id; });
    accounts_.erase(id);
}

AuthResponse Accounts::enter(Account &account, const Call &call, const QString &conflict)
{
    auto *previous = current(call);
    // Reads the old value and marks the account as known in one step. A refusal below concerns
    // only accounts that were known already, so it leaves nothing changed.
    const bool isNew = !std::exchange(account.isKnown, true);
    const bool isSwitched = previous && previous != &account;
    AuthResponse reply{.success = true, .isNewUser = isNew, .accountSwitched = isSwitched};
    if (isSwitched) {
        // Both ids are noted before the merge, which erases the previous account.
        reply.previousUserId = previous->profile.id;
        reply.survivorUserId = account.profile.id;
        const bool hasAgreed = call.flag("confirmMerge") || call.text("intent") == "merge";
        // An account with people's data in it is given up only with consent. A new target, an
        // agreement in the call, or a previous account that was merely the device's own passes;
        // otherwise the caller gets a preview and can repeat the call with confirmMerge.
        if (!isNew && !hasAgreed && !previous->profile.isDeviceAccount())
            throw Refusal(
                409,
                {.error = "This belongs to another account", .code = conflict, .preview = preview(*previous, account)});
        // A new account has nothing to merge with: the previous one then stays as it is, and only
        // this device moves, by the assignment below.
        if (!isNew)
            merge(*previous, account);
    }
    device(call);
    devices_[call.deviceId()].account = account.profile.id;
    reply.token = open(call.deviceId(), account.profile.id);
    // Taken after the merge, so that the reply shows the identities gained by it.
    reply.user = account.profile;
    return reply;
}

EmailCodeMergePreview Accounts::preview(const Account &from, const Account &into) const
{
    const auto side = [this](const Account &account) {
        return EmailCodeMergeSide{account.profile.id, account.profile.email, devicesOf(account).size(), 1};
    };
    return {side(from), side(into), into.profile.id, EmailCodeMergeTransferable{devicesOf(from).size(), 1}};
}

int Accounts::merge(const Account &from, Account &into)
{
    const auto gone = from.profile;
    for (const auto &identity : {email, google, apple}) {
        // The surviving account wins: where both have an identity of the same kind, its own stays
        // and the other is dropped.
        if (gone.*identity.isLinked == true && into.profile.*identity.isLinked != true)
            link(into, identity, *(gone.*identity.name));
    }
    if (into.password.isEmpty())
        into.password = from.password;

    int moved = 0;
    for (auto &[id, device] : devices_) {
        if (device.account == gone.id) {
            device.account = into.profile.id;
            ++moved;
        }
    }
    // Sessions move too, so tokens that other devices hold for the old account go on working and
    // now lead to the surviving one.
    for (auto &[token, session] : sessions_) {
        if (session.account == gone.id)
            session.account = into.profile.id;
    }
    accounts_.erase(gone.id);
    return moved;
}

APIDeviceInfo &Accounts::device(const Call &call)
{
    auto &info = devices_[call.deviceId()].info;
    // An empty id marks a record just made by the lookup above. Devices and accounts draw on the
    // same counter, so after account 1 the first device gets 2.
    if (info.id.isEmpty())
        info = {.id = QString::number(++lastId_), .name = "Linux", .type = "desktop"};
    info.lastActive = Operations::now().toString(Qt::ISODate);
    if (const auto name = call.text("deviceName"); !name.isEmpty())
        info.name = name;
    // Only texts that the call brings replace the old ones; a call without osVersion keeps the
    // version told before.
    for (const auto &[key, field] : {std::pair("platform", &info.platform), std::pair("osVersion", &info.osVersion),
                                     std::pair("appVersion", &info.appVersion)}) {
        if (const auto text = call.text(key); !text.isEmpty())
            *field = text;
    }
    return info;
}

QList<APIDeviceInfo> Accounts::devicesOf(const Account &account) const
{
    QList<APIDeviceInfo> devices;
    for (const auto &[id, device] : devices_) {
        if (device.account == account.profile.id)
            devices << device.info;
    }
    return devices;
}

void Accounts::removeDevice(const Account &account, const QString &id)
{
    // The account has to match as well, so another person's device is answered just like an
    // unknown one.
    const auto device = std::ranges::find_if(devices_, [&](const auto &known) {
        return known.second.info.id == id && known.second.account == account.profile.id;
    });
    if (device == devices_.end())
        throw Refusal(404, "NOT_FOUND", "No such device");
    // Goes before the device, because the comparison reads the key of the entry that is erased
    // next.
    std::erase_if(sessions_, [&](const auto &session) { return session.second.device == device->first; });
    devices_.erase(device);
}

QString Accounts::successorOf(const QString &token)
{
    const auto session = sessions_.find(token);
    if (session == sessions_.end())
        throw Refusal(401, "UNAUTHORIZED", "Unknown token");
    // The first call opens the successor and later ones get the same, until it ends too and is
    // replaced. The old token's own end is not looked at. The iterator stays valid although open()
    // inserts into the same map.
    if (!isOpen(session->second.successor))
        session->second.successor = open(session->second.device, session->second.account);
    return session->second.successor;
}

bool Accounts::isAgeing(const QString &token) const
{
    // With a lifetime of 24 hours a token is ageing once fewer than 12 are left: at 13 hours not
    // yet, at 11 it is. Checking isOpen() first keeps at() from throwing on an unknown token.
    return isOpen(token) && sessions_.at(token).end < Operations::now() + tokenLifetime / 2;
}

QString Accounts::open(const QString &device, qint64 account)
{
    const auto token = QUuid::createUuid().toString(QUuid::Id128);
    sessions_[token] = {.device = device, .account = account, .end = Operations::now() + tokenLifetime};
    return token;
}

bool Accounts::isOpen(const QString &token) const
{
    const auto session = sessions_.find(token);
    return session != sessions_.end() && session->second.end > Operations::now();
}
