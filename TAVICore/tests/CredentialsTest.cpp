/*
 * Exercises what is stored about a sign-in: device id, token, user, linked identities and the
 * partner's login token. Most tests lock and unlock the keychain of a TestWorld, and one runs
 * separate processes against a shared secret session. A locked keychain has to read as unknown,
 * not as empty, or a new device id could take the place of the stored one. Deleted tokens must
 * also stay deleted, whatever is migrated or unlocked later.
 */
#include "Platform/defaults/Defaults.h"
#include "Platform/process/Program.h"
#include "Platform/testing/OtherProcess.h"
#include "Platform/testing/RecordedLog.h"
#include "Platform/testing/SecretSession.h"
#include "Platform/testing/TestWorld.h"
#include "TAVICore/account/AccountMessages.h"
#include "TAVICore/account/SignIn.h"
#include "TAVICore/brand/AppGroup.h"
#include "TAVICore/credentials/AuthIdentityCache.h"
#include "TAVICore/credentials/KeychainHelper.h"
#include "TAVICore/credentials/PartnerSession.h"
#include "TAVICore/credentials/SharedAuthKeychain.h"
#include "TAVICore/events/AnomalyReporter.h"

#include <gtest/gtest.h>

#include <QJsonArray>
#include <QJsonObject>

using DeviceIdentity = SharedAuthKeychain::DeviceIdentity;
using IdentityKnowledge = AuthIdentityCache::IdentityKnowledge;

TEST(CredentialsTest, ALockedKeychainGivesAProvisionalDeviceIdThatIsNeverStored)
{
    TestWorld world;
    world.keychain.locked = true;
    // While the keychain is locked the id lives in memory: repeated calls agree on it, but it is
    // replaced once the keychain opens.
    const auto provisional = SharedAuthKeychain::getOrCreateDeviceId();
    EXPECT_EQ(SharedAuthKeychain::getOrCreateDeviceId(), provisional);
    EXPECT_TRUE(SharedAuthKeychain::isDeviceIdProvisional());
    // A locked keychain can't tell whether an id was stored earlier, so the answer is unknown and
    // not none.
    EXPECT_EQ(SharedAuthKeychain::identityBeforeThisLaunch(), DeviceIdentity::unknown);

    world.keychain.locked = false;
    const auto id = SharedAuthKeychain::getOrCreateDeviceId();
    EXPECT_NE(id, provisional);
    EXPECT_FALSE(QUuid::fromString(id).isNull());
    EXPECT_FALSE(SharedAuthKeychain::isDeviceIdProvisional());
    // Still none although an id has just been stored, since the question is what existed before
    // this launch.
    EXPECT_EQ(SharedAuthKeychain::identityBeforeThisLaunch(), DeviceIdentity::none);
    EXPECT_EQ(SharedAuthKeychain::getOrCreateDeviceId(), id);

    EXPECT_TRUE(KeychainHelper::shared().retireDeviceIdAfterAccountDeletion());
    EXPECT_NE(SharedAuthKeychain::getOrCreateDeviceId(), id);
}

TEST(CredentialsTest, KeepsTheAccountUntilItIsDeleted)
{
    TestWorld world;
    // Set before anything is saved, because values are filed under the prefix and can't be found
    // under another one.
    SharedAuthKeychain::setAppPrefix("com.example.app");
    auto &account = KeychainHelper::shared();
    EXPECT_EQ(account.getToken(), std::nullopt);
    EXPECT_EQ(account.getUserInfo(), std::nullopt);

    EXPECT_TRUE(account.saveToken("token"));
    account.saveUserInfo(7, "ann@example.org", std::nullopt);
    EXPECT_EQ(account.getToken(), "token");
    EXPECT_EQ(account.getUserInfo(), UserInfo({7, "ann@example.org", std::nullopt}));
    EXPECT_EQ(SharedAuthKeychain::bestUserId(), 7);

    EXPECT_TRUE(account.deleteToken());
    account.deleteUserInfo();
    EXPECT_EQ(account.getToken(), std::nullopt);
    EXPECT_EQ(account.getUserInfo(), std::nullopt);
    EXPECT_EQ(SharedAuthKeychain::bestUserId(), std::nullopt);
}

TEST(CredentialsTest, NeverKeepsAPlaceholderAddress)
{
    TestWorld world;
    // Adds a suffix through the settings. Just the address is left out of the stored user; the id
    // and name are kept.
    Program::shared().settings["PlaceholderEmailSuffixes"] = QJsonArray{"@placeholder.example"};
    SharedAuthKeychain::saveUser(7, "7@placeholder.example", "Ann");
    EXPECT_EQ(KeychainHelper::shared().getUserInfo(), UserInfo({7, std::nullopt, "Ann"}));
}

TEST(CredentialsTest, SaysWhenTheKeychainTakesNoToken)
{
    TestWorld world;
    QStringList log;
    // Sends anomalies to the same list as the two events, so that one comparison checks both names
    // and order.
    AnomalyReporter::shared().sink = [&](const QString &name, const auto &) { log << name; };
    const auto failed = observe<AuthTokenSaveFailed>([&] { log << "not saved"; });
    const auto saved = observe<AuthTokenSaved>([&] { log << "saved"; });
    auto &account = KeychainHelper::shared();
    EXPECT_TRUE(account.saveToken("token"));
    // Gives the observers their turn before the keychain is locked, which keeps the log in the
    // order of the calls.
    settle();
    world.keychain.locked = true;
    EXPECT_FALSE(account.saveToken("other"));
    settle();
    // No settle() follows, so the anomaly has to reach the sink before deleteToken() returns.
    EXPECT_FALSE(account.deleteToken());
    EXPECT_EQ(log, QStringList({"saved", "not saved", "shared_token_delete_failed"}));
}

TEST(CredentialsTest, TakesOverWhatOlderBuildsHaveLeft)
{
    TestWorld world;
    auto &account = KeychainHelper::shared();
    Defaults::standard().set("authToken", "from the defaults");
    // Reading the token also moves it: it is returned and disappears from the defaults.
    EXPECT_EQ(account.getToken(), "from the defaults");
    EXPECT_FALSE(Defaults::standard().has("authToken"));
    account.saveUserInfo(7, std::nullopt, std::nullopt);

    SharedAuthKeychain::setAppPrefix("com.example.app");
    // The token was saved without a prefix, so it is out of sight until the migration moves it.
    // The second migration returns false because nothing is left to do.
    EXPECT_EQ(account.getToken(), std::nullopt);
    EXPECT_TRUE(SharedAuthKeychain::migrateToNamespaced());
    EXPECT_FALSE(SharedAuthKeychain::migrateToNamespaced());
    EXPECT_EQ(account.getToken(), "from the defaults");
    EXPECT_EQ(SharedAuthKeychain::bestUserId(), 7);

    world.keychain.add({"com.example.old", "deviceId", ""}, "OLD-ID");
    world.keychain.add({"com.example.old", "authToken", ""}, "old token");
    EXPECT_TRUE(SharedAuthKeychain::migrateFromAppKeychain("com.example.old"));
    EXPECT_FALSE(SharedAuthKeychain::migrateFromAppKeychain("com.example.old"));
    // No device id was asked for earlier in this test, so the old one is taken over as it stands.
    // The token already present wins over the old application's.
    EXPECT_EQ(SharedAuthKeychain::getOrCreateDeviceId(), "OLD-ID");
    EXPECT_EQ(account.getToken(), "from the defaults");

    // Both migrations run again after the deletion, and neither may bring a token back, or a
    // signed-out person would be signed in again.
    account.deleteToken();
    SharedAuthKeychain::migrateToNamespaced();
    SharedAuthKeychain::migrateFromAppKeychain("com.example.old");
    EXPECT_EQ(account.getToken(), std::nullopt);
}

TEST(CredentialsTest, KnowsTheAccountsIdentities)
{
    TestWorld world;
    EXPECT_EQ(AuthIdentityCache::knowledge(), IdentityKnowledge::unknown);
    // For an existing account, silence about identities proves nothing, so the answer stays
    // unknown. Only the same silence about a new account means that it has no more than the
    // device.
    AuthIdentityCache::record({.user = APIUserProfile{.id = 1}, .isNewUser = false});
    EXPECT_EQ(AuthIdentityCache::knowledge(), IdentityKnowledge::unknown);
    AuthIdentityCache::record({.user = APIUserProfile{.id = 1}, .isNewUser = true});
    EXPECT_EQ(AuthIdentityCache::knowledge(), IdentityKnowledge::deviceOnly);
    AuthIdentityCache::markLinked(false, true, false);
    AuthIdentityCache::markLinked(true, false, false);
    EXPECT_EQ(AuthIdentityCache::knowledge(), IdentityKnowledge::linked);
    // The service takes away what it denies, and leaves what it doesn't speak of.
    AuthIdentityCache::record({.user = APIUserProfile{.hasGoogle = false}, .isNewUser = true});
    EXPECT_FALSE(AuthIdentityCache::linkedGoogle());
    EXPECT_TRUE(AuthIdentityCache::linkedApple());
    // Clearing returns to unknown, which differs from knowing that no identity is linked.
    AuthIdentityCache::clear();
    EXPECT_EQ(AuthIdentityCache::knowledge(), IdentityKnowledge::unknown);
}

TEST(CredentialsTest, AsksThePartnerAgainWhileItIsOutOfReach)
{
    TestWorld world;
    auto &partner = PartnerSession::shared();
    // The partner's answers in order, where an empty one stands for no status at all. The lambda
    // below takes one per request, so what remains shows how many requests were not made.
    QList<std::optional<int>> answers;
    partner.requestLoginToken = [&]() -> Task<QString> {
        const auto status = answers.takeFirst();
        if (status != 200)
            throw PartnerSessionError(status);
        co_return "token";
    };
    const auto renew = [&](const QList<std::optional<int>> &statuses) {
        answers = statuses;
        const auto renewal = start(partner.renewLoginToken());
        // The renewal is started first and the clock moved afterwards, so that the waits between
        // attempts pass without real time.
        world.advance(60s);
        return renewal;
    };
    // Without a status and after 503 it asks again, and the third attempt gets the token.
    EXPECT_EQ(renew({std::nullopt, 503, 200}).result(), "token");
    // Three attempts are the limit: the fourth answer, a 200, stays in the list.
    EXPECT_THROW(renew({503, 503, 429, 200}).result(), PartnerSessionError);
    EXPECT_EQ(answers.size(), 1);
    // A 401 is final, so the 200 behind it is never asked for.
    EXPECT_THROW(renew({401, 200}).result(), PartnerSessionError);
    EXPECT_EQ(answers.size(), 1);
}

TEST(CredentialsTest, AreTheSameForTwoProgramsAtOnce)
{
    SecretSession session;
    const auto program = [](const QString &name) {
        return [name] {
            const World world;
            // Both processes append to the same list. The change is made inside update(), since a
            // separate get and set could lose the other's entry.
            const auto note = [](const QString &key, const QString &value) {
                AppGroup::defaults().update<QStringList>(
                    key, [&](auto values) { return values.value_or(QStringList()) << value; });
            };
            const auto id = SharedAuthKeychain::getOrCreateDeviceId();
            EXPECT_FALSE(SharedAuthKeychain::isDeviceIdProvisional());
            EXPECT_TRUE(KeychainHelper::shared().saveToken("token of " + name));
            // Noted after the token is saved, so two ids in the list mean that both saves are
            // done.
            note("ids", id);
            // Waits for the other process, because a token read earlier could still be overwritten
            // by the other's save.
            EXPECT_TRUE(waitUntil([] { return AppGroup::defaults().get("ids", QStringList()).size() == 2; }));
            note("tokens", KeychainHelper::shared().getToken().value_or("none"));
        };
    };
    // Both are started before either is joined; each waits for the other's id, so running them one
    // after the other would never satisfy the wait.
    OtherProcess application(program("application"));
    OtherProcess tunnel(program("tunnel"));
    EXPECT_TRUE(application.join());
    EXPECT_TRUE(tunnel.join());

    session.lock();
    // Started after the lock, so this process can read the notes in the defaults but not the
    // secrets.
    OtherProcess late([] {
        const World world;
        const auto ids = AppGroup::defaults().get("ids", QStringList());
        const auto tokens = AppGroup::defaults().get("tokens", QStringList());
        // Comparing with two copies of the first entry checks the count and the equality at once.
        EXPECT_EQ(ids, QStringList(2, ids.value(0)));
        EXPECT_EQ(tokens, QStringList(2, tokens.value(0)));
        // Two entries of "none" would also be equal, so the content is checked too.
        EXPECT_TRUE(tokens.value(0).startsWith("token of "));

        EXPECT_FALSE(ids.contains(SharedAuthKeychain::getOrCreateDeviceId()));
        EXPECT_TRUE(SharedAuthKeychain::isDeviceIdProvisional());
        EXPECT_EQ(SharedAuthKeychain::identityBeforeThisLaunch(), DeviceIdentity::unknown);
        EXPECT_EQ(KeychainHelper::shared().getToken(), std::nullopt);
    });
    EXPECT_TRUE(late.join());
}

TEST(StoredSession, IsWaitedForAndStaysDeleted)
{
    const RecordedLog log;
    TestWorld world;
    SharedAuthKeychain::setAppPrefix("app");
    world.keychain.locked = true;
    await(SharedAuthKeychain::open(Keychain::Asker::program));
    // Nothing has been stored yet, so opening must not ask for the keychain to be unlocked.
    EXPECT_EQ(world.keychain.timesAsked, 0);

    world.keychain.locked = false;
    SharedAuthKeychain::saveToken("token");
    world.keychain.locked = true;
    await(SharedAuthKeychain::open(Keychain::Asker::program));
    // With a token stored, open() makes the locked keychain readable again.
    EXPECT_EQ(SharedAuthKeychain::getToken(), "token");

    world.keychain.locked = true;
    // The keychain is locked during the deletion, so the deletion must be remembered; otherwise
    // the old token would return once it is unlocked.
    SharedAuthKeychain::deleteToken();
    world.keychain.locked = false;
    EXPECT_EQ(SharedAuthKeychain::getToken(), std::nullopt);
    // A new token must end that remembered deletion, or it would be hidden as well.
    EXPECT_TRUE(SharedAuthKeychain::saveToken("next"));
    EXPECT_EQ(SharedAuthKeychain::getToken(), "next");
}
