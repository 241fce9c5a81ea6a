/*
 * Decodes sign-in replies from JSON text, encodes request bodies back to it, and writes and
 * rereads the account caches. Replies are strict, so one faulty field rejects the whole reply,
 * while the caches are lenient and keep what they had when an update brings nothing. The cache
 * test first expects the caches to be empty, so it depends on starting in a fresh world.
 */
#include "Platform/json/Json.h"
#include "Platform/testing/TestWorld.h"
#include "TAVICore/account/AccountCaches.h"
#include "TAVICore/account/AccountMerge.h"
#include "TAVICore/account/Devices.h"
#include "TAVICore/account/SignIn.h"

#include <gtest/gtest.h>

namespace {

// googletest builds a new fixture object for each test, so the world is made before the test body
// and destroyed after it.
class AccountRecords : public testing::Test {
protected:
    TestWorld world;
};

} // namespace

TEST_F(AccountRecords, SignInRepliesAreStrict)
{
    const auto reply = decode<AuthResponse>(R"({"token": "t", "vpnConfig": {}, "user": {"id": 5,
        "createdAt": "2025-03-01T12:00:05Z", "hasApple": false, "hasTelegram": true}})",
                                            JsonDates::UtcText);
    // An empty vpnConfig object counts as present, with its flag at false.
    EXPECT_TRUE(reply.vpnConfig && !reply.vpnConfig->trustZuriruUri);
    // One linked identity, here Telegram, is enough to stop an account being a device account; a
    // default profile has none.
    EXPECT_FALSE(reply.user->isDeviceAccount());
    EXPECT_TRUE(APIUserProfile().isDeviceAccount());
    // The faults are a missing token, a null token, a user without its fields, a flag sent as text
    // and a date without a time. A fault in an optional part still fails the reply.
    for (const auto *faulty :
         {R"({})", R"({"token": null})", R"({"token": "t", "user": {}})", R"({"token": "t", "isNewUser": "true"})",
          R"({"token": "t", "user": {"id": 5, "createdAt": "2025-03-01"}})"})
        EXPECT_FALSE(tryDecode<AuthResponse>(faulty, JsonDates::UtcText)) << faulty;
}

TEST_F(AccountRecords, PlaceholderAddressesAreNeverShown)
{
    // The columns are address, the service's flag and what is shown. The flag hides an ordinary
    // address in the second row, and in the third the domain hides the address although the flag
    // is false, whatever its capitals.
    const std::tuple<std::optional<QString>, std::optional<bool>, std::optional<QString>> cases[] = {
        {"Anna@Example.com", {}, "Anna@Example.com"},
        {"anna@example.com", true, {}},
        {"x1@LIGHT.tavione.invalid", false, {}},
        {"", {}, {}},
        {{}, {}, {}},
    };
    for (const auto &[email, isPlaceholder, shown] : cases) {
        EXPECT_EQ(PlaceholderEmail::display(email, isPlaceholder), shown);
        // A name made of spaces counts as no name, so the title falls back to the address and then
        // to "nobody".
        EXPECT_EQ((MergePreviewUser{email, isPlaceholder, "  "}.displayTitle("nobody")), shown.value_or("nobody"));
    }
    EXPECT_EQ((MergePreviewUser{"a@example.com", {}, " Anna "}.displayTitle("nobody")), "Anna");
}

TEST_F(AccountRecords, BodiesLeaveOutWhatIsAbsentAndHaveTheirOwnKeys)
{
    GoogleAuthRequest google;
    google.idToken = "t";
    google.platform = "macos";
    EXPECT_EQ(encode(google), R"({"idToken":"t","platform":"macos"})");
    // An explicit false is written out, unlike the unset value above.
    google.confirmMerge = false;
    EXPECT_TRUE(encode(google).contains(R"("confirmMerge":false)"));
    AppleAuthRequest apple;
    apple.fullName = AppleFullName();
    EXPECT_TRUE(encode(apple).contains(R"("fullName":{})"));
    // The expected texts have their keys in alphabetical order, so reordering the members of a
    // payload doesn't change them.
    EXPECT_EQ(encode(NotificationPermissionPayload{"d", "denied", false}),
              R"({"deviceUniqueId":"d","permissionGranted":false,"permissionStatus":"denied"})");
    // Empty strings are sent, and this body calls the device device_id where the one above says
    // deviceUniqueId.
    EXPECT_EQ(encode(HeartbeatPayload{.deviceId = "d", .pushToken = "p"}),
              R"({"app_language":"","app_version":"","device_id":"d","device_model":"","os_language":"",)"
              R"("os_version":"","platform":"","push_token":"p"})");
}

TEST_F(AccountRecords, CachesGiveBackWhatTheyCan)
{
    EXPECT_FALSE(UserProfileCache::load() || CurrentDeviceRow::load() || UserRoleCache::currentRole());

    // The 250 milliseconds are there to fail a cache that stores whole seconds.
    const auto created = QDateTime(QDate(2025, 3, 1), QTime(12, 0, 5, 250), Qt::UTC);
    UserProfileCache::save({.id = 5, .createdAt = created});
    EXPECT_EQ(UserProfileCache::load()->createdAt, created);

    UserRoleCache::update({.role = "Admin"});
    EXPECT_FALSE(UserRoleCache::isAdmin());
    UserRoleCache::update({.role = "admin"});
    // A missing or empty role leaves the stored "admin" in place.
    UserRoleCache::update({});
    UserRoleCache::update({.role = ""});
    EXPECT_TRUE(UserRoleCache::isAdmin());

    CurrentDeviceRow::save(42);
    EXPECT_EQ(CurrentDeviceRow::load(), "42");
    // Saving zero also removes the 42 saved before, so a stale row can't be read back.
    CurrentDeviceRow::save(0);
    EXPECT_FALSE(CurrentDeviceRow::load());

    const QList<APIDeviceInfo> devices{{.id = "1", .name = "Laptop", .type = "desktop", .lastActive = "today"}};
    UserDevicesCache::save(devices);
    EXPECT_EQ(UserDevicesCache::load(), devices);
    UserDevicesCache::clear();
    EXPECT_TRUE(UserDevicesCache::load().isEmpty());
}
