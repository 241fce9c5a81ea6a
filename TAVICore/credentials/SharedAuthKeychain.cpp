/*
 * Stores the account's secrets and the device's id as keychain items that the brand's programs
 * share. An item's name starts with a prefix: the application's own for token and user, "shared"
 * for the device's id and the entries' credentials, the brand's identifier for the personal link.
 * Prefix, provisional id and the finding about an earlier id are kept in one State. setAppPrefix()
 * has to come first, because without a prefix the application's items fall together with the
 * common ones. The migrations fill the present places from older ones.
 */
#include "TAVICore/credentials/SharedAuthKeychain.h"

#include "Platform/json/Json.h"
#include "Platform/process/Program.h"
#include "Platform/world/World.h"
#include "TAVICore/account/AccountEpoch.h"
#include "TAVICore/account/UserProfile.h"
#include "TAVICore/brand/BrandConfig.h"
#include "TAVICore/events/AnomalyReporter.h"
#include "TAVICore/log/AppLogger.h"

#include <QtEndian>

namespace {

using DeviceIdentity = SharedAuthKeychain::DeviceIdentity;

struct State {
    QString appPrefix;
    // Has text only while the stored id can't be read; isDeviceIdProvisional() rests on that.
    QString provisionalDeviceId;
    DeviceIdentity identity = DeviceIdentity::unknown;
};

State &state()
{
    return World::shared<State>();
}

// The prefix becomes part of the name: "shared" and "deviceId" give "shared.deviceId".
KeychainItem item(const QString &prefix, const QString &name)
{
    return {"com.tavione.shared", prefix + "." + name, BrandConfig::current().keychainSharedAuthGroup()};
}

KeychainItem ownItem(const QString &name)
{
    const auto &prefix = state().appPrefix;
    return prefix.isEmpty() ? SharedAuthKeychain::commonItem(name) : item(prefix, name);
}

// Makes no difference between a missing item and a keychain that can't be read. Where that
// matters, as for the device's id, the status is asked of Keychain directly.
std::optional<QByteArray> read(const KeychainItem &item)
{
    const auto answer = Keychain::shared().read(item);
    return answer.status == KeychainStatus::Done ? std::optional(answer.secret) : std::nullopt;
}

bool save(const KeychainItem &item, const QByteArray &secret)
{
    return Keychain::shared().save(item, secret) == KeychainStatus::Done;
}

// An item that wasn't there counts as removed, so a deletion can be repeated without seeming to
// fail.
bool remove(const KeychainItem &item)
{
    const auto status = Keychain::shared().remove(item);
    return status == KeychainStatus::Done || status == KeychainStatus::NotFound;
}

bool copy(const KeychainItem &from, const KeychainItem &to)
{
    const auto secret = read(from);
    return secret && Keychain::shared().add(to, *secret) == KeychainStatus::Done;
}

/// Leaves nothing behind that would come back after a sign-out.
bool move(const KeychainItem &from, const KeychainItem &to)
{
    const bool copied = copy(from, to);
    // The source also goes when nothing was copied but the target can be read. If the target can't
    // be read either, the source may be the only copy and stays.
    if (copied || read(to))
        remove(from);
    return copied;
}

} // namespace

KeychainItem SharedAuthKeychain::commonItem(const QString &name)
{
    return item("shared", name);
}

KeychainItem SharedAuthKeychain::sessionToken()
{
    return ownItem("authToken");
}

KeychainItem SharedAuthKeychain::entriesCredentials()
{
    return commonItem("vpnEntriesCredentials");
}

KeychainItem SharedAuthKeychain::personalConfig()
{
    return item(Program::shared().brandIdentifier, "personalConfig");
}

void SharedAuthKeychain::setAppPrefix(const QString &prefix)
{
    state().appPrefix = prefix;
}

Task<KeychainStatus> SharedAuthKeychain::open(Keychain::Asker asker)
{
    return Keychain::shared().open({sessionToken(), ownItem("userId"), ownItem("userInfo"), commonItem("deviceId"),
                                    entriesCredentials(), personalConfig()},
                                   asker);
}

std::optional<QString> SharedAuthKeychain::getToken()
{
    const auto token = read(sessionToken());
    return token ? std::optional(QString::fromUtf8(*token)) : std::nullopt;
}

bool SharedAuthKeychain::saveToken(const QString &token)
{
    // Advances before the write, and so even if the write fails. renewToken() leaves the epoch
    // alone.
    AccountEpoch::advance();
    return renewToken(token);
}

bool SharedAuthKeychain::renewToken(const QString &token)
{
    return save(sessionToken(), token.toUtf8());
}

bool SharedAuthKeychain::deleteToken()
{
    AccountEpoch::advance();
    const bool own = remove(sessionToken());
    // Both places are cleared before either result is judged. A token left in the common place
    // would be copied back by migrateToNamespaced().
    const bool common = remove(commonItem("authToken"));
    // These two results don't count: the return value speaks of the token only.
    remove(commonItem("userId"));
    remove(commonItem("userInfo"));
    if (!own || !common) {
        AppLogger::auth.error("SharedAuthKeychain: the token could not be deleted");
        AnomalyReporter::report("shared_token_delete_failed",
                                {{"namespaced", own ? "1" : "0"}, {"legacy", common ? "1" : "0"}});
    }
    return own && common;
}

std::optional<UserInfo> SharedAuthKeychain::getUser()
{
    auto user = tryDecode<UserInfo>(read(ownItem("userInfo")).value_or(QByteArray()));
    if (user)
        user->email = PlaceholderEmail::display(user->email);
    return user;
}

bool SharedAuthKeychain::saveUser(qint64 id, const std::optional<QString> &email, const std::optional<QString> &name)
{
    // Eight bytes in a fixed order, whatever the processor: 258 is stored as 2, 1 and six zeros.
    // bestUserId() reads the same form.
    QByteArray number(sizeof id, 0);
    qToLittleEndian(id, number.data());
    const bool savedId = save(ownItem("userId"), number);
    // The save stands before savedId, so that the user info is written even when the id could not
    // be.
    return save(ownItem("userInfo"), encode(UserInfo{id, PlaceholderEmail::display(email), name})) && savedId;
}

bool SharedAuthKeychain::deleteUser()
{
    bool all = true;
    // &= doesn't stop at the first failure, so all four removals are tried.
    for (const auto &item : {ownItem("userId"), ownItem("userInfo"), commonItem("userId"), commonItem("userInfo")})
        all &= remove(item);
    return all;
}

std::optional<qint64> SharedAuthKeychain::bestUserId()
{
    const auto number = read(ownItem("userId"));
    // The size is checked because the conversion reads eight bytes. With any other length the id
    // comes from the user info, where only a number above 0 counts.
    if (number && number->size() == sizeof(qint64))
        return qFromLittleEndian<qint64>(number->constData());
    const auto user = getUser();
    return user && user->id > 0 ? std::optional(user->id) : std::nullopt;
}

QString SharedAuthKeychain::getOrCreateDeviceId()
{
    // Has to run before an id can be added below; afterwards a first launch would look as if the
    // id had existed.
    identityBeforeThisLaunch();
    auto &provisional = state().provisionalDeviceId;
    auto &keychain = Keychain::shared();
    const auto created = QUuid::createUuid().toString(QUuid::WithoutBraces).toUpper();
    // When another program is faster with a new one, that one counts.
    auto stored = keychain.read(commonItem("deviceId"));
    if (stored.status == KeychainStatus::NotFound) {
        keychain.add(commonItem("deviceId"), created.toUtf8());
        // Reads again instead of returning the created id, since another program may have stored
        // its own in between.
        stored = keychain.read(commonItem("deviceId"));
    }
    if (stored.status == KeychainStatus::Done) {
        // From here on the stored id counts, so a caller may get another id than the provisional
        // one it was given earlier in this process.
        provisional.clear();
        return QString::fromUtf8(stored.secret);
    }
    // Made once and then kept, so that repeated calls get the same id while the keychain stays
    // unreadable.
    if (provisional.isEmpty()) {
        provisional = created;
        AppLogger::auth.error("SharedAuthKeychain: deviceId unreadable (locked device?) — using provisional id, "
                              "NOT persisting");
    }
    return provisional;
}

bool SharedAuthKeychain::isDeviceIdProvisional()
{
    return !state().provisionalDeviceId.isEmpty();
}

DeviceIdentity SharedAuthKeychain::identityBeforeThisLaunch()
{
    auto &identity = state().identity;
    if (identity == DeviceIdentity::unknown) {
        const auto status = Keychain::shared().read(commonItem("deviceId")).status;
        // Only a definite answer is remembered. While the keychain is unavailable the state stays
        // unknown and the next call looks again.
        if (status != KeychainStatus::Unavailable)
            identity = status == KeychainStatus::Done ? DeviceIdentity::existed : DeviceIdentity::none;
    }
    return identity;
}

bool SharedAuthKeychain::deleteDeviceId()
{
    return remove(commonItem("deviceId"));
}

bool SharedAuthKeychain::retireIdentityAfterAccountDeletion()
{
    const bool token = deleteToken();
    const bool user = deleteUser();
    // The token and the user are deleted beforehand and the device's id comes first in the
    // expression, so no failure keeps another deletion from being tried.
    return deleteDeviceId() && token && user;
}

bool SharedAuthKeychain::migrateToNamespaced()
{
    bool any = false;
    // What is here is known, while a look at the old place could hold up a login.
    for (const auto *name : {"authToken", "userId", "userInfo"})
        any |= !read(ownItem(name)) && copy(commonItem(name), ownItem(name));
    return any;
}

bool SharedAuthKeychain::migrateFromAppKeychain(const QString &service)
{
    const bool token = move({service, "authToken", {}}, sessionToken());
    // The move stands left of ||, so the device's id is taken over whether or not a token was.
    return move({service, "deviceId", {}}, commonItem("deviceId")) || token;
}
