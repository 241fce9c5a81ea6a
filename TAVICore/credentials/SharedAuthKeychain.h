#pragma once

#include "Platform/keychain/Keychain.h"
#include "TAVICore/credentials/UserInfo.h"

/// The account's secrets and the device's identity, as all programs of the brand share them. Most callers
/// want the account through KeychainHelper, and only the identity from here.
struct SharedAuthKeychain {
    /// Tells the account of one application from others' in the same group. Every program sets it first thing.
    static void setAppPrefix(const QString &prefix);

    /// Where a secret of no application in particular lies, as all were once; the device's id still is.
    static KeychainItem commonItem(const QString &name);
    /// Where the session's token lies. Without one, nobody is signed in.
    static KeychainItem sessionToken();
    /// The credentials of the service's entries: see VPNEntries.
    static KeychainItem entriesCredentials();
    /// The person's own link: see tunnel/ServiceChannel.h.
    static KeychainItem personalConfig();

    /// Opens the keychain, and reads all that the brand's programs share there. It ends when it is known whether
    /// somebody is signed in, which takes as long as a busy computer and the person do.
    static Task<KeychainStatus> open(Keychain::Asker asker);

    static std::optional<QString> getToken();
    /// A sign-in and a sign-out: both advance the AccountEpoch.
    static bool saveToken(const QString &token);
    static bool deleteToken();
    /// The next token of the same session.
    static bool renewToken(const QString &token);

    /// Never has a placeholder for an address.
    static std::optional<UserInfo> getUser();
    static bool saveUser(qint64 id, const std::optional<QString> &email, const std::optional<QString> &name);
    static bool deleteUser();
    /// The signed-in person's id, also where nothing else is known of them.
    static std::optional<qint64> bestUserId();

    /// The same for all programs of the brand, for as long as the installation lasts. While the keychain is
    /// locked it is a provisional one that ends with this process, and that the service must not learn.
    static QString getOrCreateDeviceId();
    static bool isDeviceIdProvisional();

    /// Whether there was an id before this process could make one; unknown as long as the keychain is locked.
    enum class DeviceIdentity { existed, none, unknown };
    static DeviceIdentity identityBeforeThisLaunch();

    /// The next id is a new one.
    static bool deleteDeviceId();
    /// Forgets the person and the device.
    static bool retireIdentityAfterAccountDeletion();

    // Both take over what is still missing here, and say whether there was any.
    /// From before an application had its own prefix.
    static bool migrateToNamespaced();
    /// From the time when each application kept its secrets to itself.
    static bool migrateFromAppKeychain(const QString &service);
};
